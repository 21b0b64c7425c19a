/** What pages, their frames and the windows that they open may use of the browser, besides the document itself. */
export const CAPABILITIES = {
  navigator: ["clipboard", "languages", "userActivation", "userAgentData"],
  window: [
    ...["self", "frames", "parent", "opener", "frameElement", "event", "navigator", "history", "navigation"],
    ...["screen", "visualViewport", "customElements", "localStorage", "sessionStorage", "crypto", "fetch"],
    ...[
      "open",
      "close",
      "focus",
      "blur",
      "print",
      "confirm",
      "postMessage",
      "scroll",
      "scrollBy",
      "scrollTo",
    ],
    ...["getComputedStyle", "getSelection", "matchMedia", "createImageBitmap"],
    ...["atob", "btoa", "structuredClone", "reportError", "performance", "scheduler", "queueMicrotask"],
    ...["setTimeout", "clearTimeout", "setInterval", "clearInterval"],
    ...["requestAnimationFrame", "cancelAnimationFrame", "requestIdleCallback", "cancelIdleCallback"],
  ],
  /** Of the classes that report by events, as every connection, device and sensor does. */
  classes: [
    ...[
      "Window",
      "AbortSignal",
      "MessagePort",
      "FileReader",
      "MediaQueryList",
      "Animation",
      "OffscreenCanvas",
    ],
    ...["Performance", "Worker", "WebSocket"],
  ],
};

/**
 * Takes everything else from a document before its scripts run, also what later browsers will bring. Its source text
 * is sent to the page, so it can use nothing but its argument.
 */
export function keepOnly(allowed: typeof CAPABILITIES) {
  const isUsable = (value: unknown) => Object(value) === value;
  const reportsByEvents = (value: unknown) =>
    Object.prototype.isPrototypeOf.call(EventTarget, value as object) &&
    value !== Node &&
    !Object.prototype.isPrototypeOf.call(Node, value as object);

  function take(owner: object, names: string[], kept: string[], isCapability: (name: string) => boolean) {
    for (const name of names) {
      if (!kept.includes(name) && isCapability(name)) Reflect.deleteProperty(owner, name);
    }
  }
  // Texts and numbers are facts, such as the language or the window's size.
  take(Navigator.prototype, Object.keys(Navigator.prototype), allowed.navigator, (name) =>
    isUsable(Reflect.get(navigator, name)),
  );
  take(window, Object.keys(window), allowed.window, (name) => isUsable(Reflect.get(window, name)));
  take(window, Object.getOwnPropertyNames(window), allowed.classes, (name) =>
    reportsByEvents(Reflect.get(window, name)),
  );
}
