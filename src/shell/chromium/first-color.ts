/** Ignore windows up to this width. The browser creates them as helpers, and never shows them. */
const HELPER_WIDTH = 100;

/**
 * On X11, a window appears before the browser draws anything, in a color of the desktop theme. The browser's
 * settings for this color would also hide the system's dark mode from the page. So this function sets the
 * color through the display server, before the window appears.
 */
export async function colorFirstWindow(browserPid: number, color: string): Promise<void> {
  const { default: x11 } = await import("x11");
  const { SubstructureNotify, PropertyChange } = x11.eventMask;
  const backgroundPixel = 0xff000000 + Number.parseInt(color.slice(1), 16);

  const display = x11.createClient({ shm: false, disableBigRequests: true }, (error, setup) => {
    if (error) return;
    display.InternAtom(false, "_NET_WM_PID", (_error, pidAtom) => {
      display.on("event", ({ name, wid, atom, width = 0 }) => {
        if (name === "CreateNotify") checkWindow(wid, width, pidAtom);
        else if (atom === pidAtom) colorIfFromBrowser(wid, pidAtom);
      });
      for (const { root } of setup.screen) {
        display.ChangeWindowAttributes(root, { eventMask: SubstructureNotify });
        checkExistingWindows(root, pidAtom);
      }
    });
  });
  // Ignore errors. Other programs may close their windows before this can query them.
  display.on("error", () => {});

  /**
   * Checks the windows that already exist. On a busy computer, the browser may have opened its window before
   * this process was listening.
   */
  function checkExistingWindows(root: number, pidAtom: number) {
    display.QueryTree(root, (error, tree) => {
      for (const window of error ? [] : tree.children) {
        display.GetGeometry(window, (sizeError, size) => {
          if (!sizeError) checkWindow(window, size.width, pidAtom);
        });
      }
    });
  }

  function checkWindow(window: number, width: number, pidAtom: number) {
    if (width <= HELPER_WIDTH) return;
    // Watch the window's properties too, because the browser may set its process id a moment later.
    display.ChangeWindowAttributes(window, { eventMask: PropertyChange });
    colorIfFromBrowser(window, pidAtom);
  }

  function colorIfFromBrowser(window: number, pidAtom: number) {
    display.GetProperty(0, window, pidAtom, 0, 0, 1, (error, property) => {
      if (error || property.data.length < 4 || property.data.readUInt32LE() !== browserPid) return;
      display.ChangeWindowAttributes(window, { backgroundPixel });
      // Repaint the window, in case it has already appeared.
      display.ClearArea(window, 0, 0, 0, 0, 1);
      display.terminate();
    });
  }
}
