const OVERLAY =
  ":is([role=dialog], [role=alertdialog], [role=menu], [data-slot=select-content]):not([data-state=closed])";

/** Marks what the frame opens by a key, such as the palette: these take each other's place. */
export const FRAME_OVERLAY_MARK = { "data-frame-overlay": "" };

const openOverlays = () => [...document.querySelectorAll(OVERLAY)];

/** Whether a dialog, sheet, popover or menu lies above a place; without one, above the page. */
export const isCovered = (place: Element | null = null): boolean =>
  openOverlays().some((overlay) => !overlay.contains(place));

/** Whether something lies open that may hold a person's work, unlike what the frame opens. */
export const isFrameCovered = (): boolean =>
  openOverlays().some((overlay) => !overlay.matches("[data-frame-overlay]"));
