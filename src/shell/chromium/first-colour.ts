/** The browser also makes tiny windows that it never shows. */
const HELPER_WIDTH = 100;

/**
 * Under X11 a window is on screen before the browser has drawn anything, in the colour of the desktop's theme. Each
 * setting of the browser that changes this colour also hides from the page whether the system is dark. So the display
 * itself is told, between the window's creation and its showing.
 */
export async function colourFirstWindow(browserPid: number, color: string): Promise<void> {
  const { default: x11 } = await import("x11");
  const { SubstructureNotify, PropertyChange } = x11.eventMask;
  const backgroundPixel = 0xff000000 + Number.parseInt(color.slice(1), 16);

  const display = x11.createClient({ shm: false, disableBigRequests: true }, (error, setup) => {
    if (error) return;
    display.InternAtom(false, "_NET_WM_PID", (_error, owner) => {
      display.on("event", ({ name, wid, atom, width = 0 }) => {
        if (name === "CreateNotify") consider(wid, width, owner);
        else if (atom === owner) colourIfOurs(wid, owner);
      });
      for (const { root } of setup.screen) {
        display.ChangeWindowAttributes(root, { eventMask: SubstructureNotify });
        considerExisting(root, owner);
      }
    });
  });
  // Windows of other programs may be gone before they are asked.
  display.on("error", () => {});

  /** On a busy computer the browser may have been quicker. */
  function considerExisting(root: number, owner: number) {
    display.QueryTree(root, (error, tree) => {
      for (const window of error ? [] : tree.children) {
        display.GetGeometry(window, (gone, size) => {
          if (!gone) consider(window, size.width, owner);
        });
      }
    });
  }

  function consider(window: number, width: number, owner: number) {
    if (width <= HELPER_WIDTH) return;
    // It may name its process only a moment later.
    display.ChangeWindowAttributes(window, { eventMask: PropertyChange });
    colourIfOurs(window, owner);
  }

  function colourIfOurs(window: number, owner: number) {
    display.GetProperty(0, window, owner, 0, 0, 1, (error, property) => {
      if (error || property.data.length < 4 || property.data.readUInt32LE() !== browserPid) return;
      display.ChangeWindowAttributes(window, { backgroundPixel });
      // Should it be on screen already.
      display.ClearArea(window, 0, 0, 0, 0, 1);
      display.terminate();
    });
  }
}
