/** The CSS property that the frame sets to the height of the app's header. */
export const HEADER_HEIGHT_PROPERTY = "--app-header-h";

/**
 * Returns the height of the app's header, which covers the top of scrolled content. Returns 0 if there is no header.
 */
export const getHeaderHeight = (): number =>
  Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue(HEADER_HEIGHT_PROPERTY)) || 0;
