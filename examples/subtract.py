"""zep from Python, with nothing but Python's own modules: python3 subtract.py [<path of libzep.so or zep.dll>]"""

import array
import ctypes
import sys


class Size(ctypes.Structure):
    _fields_ = [("width", ctypes.c_int32), ("height", ctypes.c_int32)]


zep = ctypes.CDLL(sys.argv[1] if len(sys.argv) > 1 else "libzep.so.1")
image = ctypes.c_void_p, ctypes.c_int  # its first pixel, and the bytes from one row to the next
# Every function needs this. Without it Python cuts pointers to 32 bits, and the program ends without a word.
zep.zepiSub_16u_C1RSfs.argtypes = *image, *image, *image, Size, ctypes.c_int
zep.zepGetStatusString.restype = ctypes.c_char_p

dark = array.array("H", [100, 100, 100, 900])  # 2 x 2 pixels
frame = array.array("H", [100, 150, 99, 2000])
light = array.array("H", [0, 0, 0, 0])
# Of a numpy array: a.ctypes.data, a.strides[0]. If it has a single row, strides[0] may be anything: then take a.nbytes.
status = zep.zepiSub_16u_C1RSfs(
    dark.buffer_info()[0], 4, frame.buffer_info()[0], 4, light.buffer_info()[0], 4, Size(2, 2), 0
)
print(zep.zepGetStatusString(status).decode(), light.tolist())
