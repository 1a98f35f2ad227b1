#!/usr/bin/env python3
"""table.py <zep_bench> [<filter>]: measures all variants that the processor has, and prints one table.

Each cell is the speed of a routine over that of a plain copy of as many bytes."""
import json
import os
import subprocess
import sys

program, pattern = sys.argv[1], sys.argv[2] if len(sys.argv) > 2 else "."
variants = os.environ.get("ZEP_VARIANT", "0 1 2 3 4 5").split()
rows = {}
for variant in variants:
    run = subprocess.run(
        [program, f"--benchmark_filter={pattern}", "--benchmark_format=json"],
        env=os.environ | {"ZEP_VARIANT": variant}, capture_output=True, text=True)
    if run.returncode == 77:
        continue
    if run.returncode:
        sys.exit(run.stderr)
    for result in json.loads(run.stdout or "{}").get("benchmarks", []):
        rows.setdefault(result["name"].split("/iterations")[0], {})[variant] = result


def number(x):
    return f"{x:.2f}" if x >= 0.1 else f"{x:.2g}"


print("speed over that of a plain copy of the same bytes; GB/s of the last variant")
print(f"{'routine':44}" + "".join(f"{'v' + v:>8}" for v in variants) + f"{'GB/s':>8}")
for name, results in rows.items():
    cells = "".join(f"{number(results[v]['copy']) if v in results else '-':>8}" for v in variants)
    print(f"{name:44}{cells}{number(list(results.values())[-1]['GB/s']):>8}")
