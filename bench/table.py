#!/usr/bin/env python3
"""Measures all variants that the processor has, or the one that ZEP_VARIANT names, and prints one table.

table.py <zep_bench> [<filter>]            speeds, over that of a plain copy of as many bytes
table.py <zep_bench> [<filter>] <other>    times, over those of another build: below 1 this one is faster"""
import json
import os
import subprocess
import sys

ROUNDS = 5  # in turns, the best of each: noise only ever adds


def measure(program, pattern, variant):
    """Speeds by name, or None where the processor lacks the variant."""
    run = subprocess.run(
        [program, f"--benchmark_filter={pattern}", "--benchmark_format=json"],
        env=os.environ | {"ZEP_VARIANT": variant}, capture_output=True, text=True)
    if run.returncode == 77:
        return None
    if run.returncode:
        sys.exit(run.stderr)
    return {result["name"].split("/iterations")[0]: result
            for result in json.loads(run.stdout or "{}").get("benchmarks", [])}


def compare(program, other, pattern, variant):
    """Times of `program` over those of `other`, by name."""
    best = {program: {}, other: {}}
    for turn in range(2 * ROUNDS):
        build = (program, other)[(turn + turn // 2) % 2]  # neither is always the first
        results = measure(build, pattern, variant)
        if results is None:
            return None
        for name, result in results.items():
            best[build][name] = max(best[build].get(name, 0), result["GB/s"])
    return {name: best[other][name] / speed for name, speed in best[program].items() if name in best[other]}


def number(x):
    return f"{x:.2f}" if x >= 0.1 else f"{x:.2g}"


def main(program, pattern=".", other=None):
    tables = {}
    for variant in os.environ.get("ZEP_VARIANT", "0 1 2 3 4 5").split():
        table = compare(program, other, pattern, variant) if other else measure(program, pattern, variant)
        if table is not None:
            tables[variant] = table
    if not tables:
        sys.exit("this processor has none of these variants")
    if other:
        print("time over that of the other build; differences below 5 % are noise, in HD below 15 %")
    else:
        print("speed over that of a plain copy of the same bytes; GB/s of the last variant")
    last = list(tables)[-1]
    print(f"{'routine':44}" + "".join(f"{'v' + v:>8}" for v in tables) + ("" if other else f"{'GB/s':>8}"))
    for name in tables[last]:
        cells = [table[name] if other else table[name]["copy"] for table in tables.values()]
        if not other:
            cells.append(tables[last][name]["GB/s"])
        print(f"{name:44}" + "".join(f"{number(cell):>8}" for cell in cells))


main(*sys.argv[1:])
