/**
 * Resizes happy-dom's simulated window, so tests can choose a page width.
 */
declare global {
  var happyDOM: { setViewport(size: { width: number }): void };
}

export const setWindowWidth = (width: number) => window.happyDOM.setViewport({ width });
