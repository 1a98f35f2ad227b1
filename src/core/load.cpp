// What the operating system runs when it loads the library.
#include "zep.h"

#ifdef _WIN32
#include <windows.h>

extern "C" BOOL WINAPI DllMain(HINSTANCE, DWORD reason, LPVOID) {
  if (reason == DLL_PROCESS_ATTACH) zepInit();
  return TRUE;
}
#else
[[gnu::constructor]] static void onLoad() { zepInit(); }
#endif
