/** The property in which the frame tells the styles how high the app's header is. */
export const HEADER_HEIGHT_PROPERTY = "--app-header-h";

/** The height of the app's header, which lies over whatever scrolls; 0 without one. */
export const headerHeight = (): number =>
  Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue(HEADER_HEIGHT_PROPERTY)) || 0;
