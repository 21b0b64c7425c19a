const OVERLAY_SELECTOR =
  ":is([role=dialog], [role=alertdialog], [role=menu], [data-slot=select-content]):not([data-state=closed])";

/** Marks overlays that the frame opens with a shortcut, such as the command palette. Opening one closes the others. */
export const FRAME_OVERLAY_MARK = { "data-frame-overlay": "" };

const findOpenOverlays = () => [...document.querySelectorAll(OVERLAY_SELECTOR)];

/** Whether a dialog, sheet, popover or menu covers the element, or the page if no element is given. */
export const isCovered = (element: Element | null = null): boolean =>
  findOpenOverlays().some((overlay) => !overlay.contains(element));

/** Whether an overlay is open that may contain the user's work. The frame's own overlays don't count. */
export const isFrameCovered = (): boolean =>
  findOpenOverlays().some((overlay) => !overlay.matches("[data-frame-overlay]"));
