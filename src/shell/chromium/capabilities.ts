/**
 * The browser APIs that pages, their frames and their windows can use, besides the document itself. "*"
 * matches any letters.
 */
export const CAPABILITIES = {
  navigator: `clipboard language languages onLine userActivation userAgent userAgentData appVersion platform vendor
    maxTouchPoints hardwareConcurrency`,
  window: `self frames parent opener frameElement event navigator history navigation screen visualViewport
    customElements localStorage sessionStorage crypto fetch open close focus blur print confirm postMessage scroll*
    getComputedStyle getSelection matchMedia createImageBitmap atob btoa structuredClone reportError performance
    scheduler queueMicrotask *Timeout *Interval *AnimationFrame *IdleCallback`,
  classes: `Object Function Number Boolean String Symbol BigInt Date RegExp Promise Proxy Reflect JSON Math Intl Temporal
    Map Set Weak* FinalizationRegistry Iterator *DisposableStack *Array ArrayBuffer DataView Atomics WebAssembly *Error
    Window Navigator Location History Storage Document DocumentFragment ShadowRoot Node* NamedNodeMap Element Attr Text
    Comment HTML* SVG* DOM* CSS* XMLSerializer XPath* StyleSheet FontFace TreeWalker Range Selection Option Touch
    *Event EventTarget Abort* MessageChannel MessagePort MediaQueryList Animation KeyframeEffect Performance*
    MutationObserver ResizeObserver* IntersectionObserver* DataTransfer* ClipboardItem
    Image ImageData ImageBitmap CanvasRenderingContext2D OffscreenCanvas* Path2D Worker WebSocket
    Blob File FileList FileReader FormData Headers Request Response URL URLSearchParams TextEncoder* TextDecoder*
    ReadableStream* WritableStream* TransformStream* CompressionStream DecompressionStream`,
};

/**
 * Removes all other APIs, including those of future browsers, before a document's scripts run. This function
 * runs in the page, so it can only use its argument.
 */
export function restrictApis(allowed: typeof CAPABILITIES) {
  function removeUnlisted(
    owner: object,
    names: string[],
    allowedNames: string,
    isCapability = (_name: string) => true,
  ) {
    const allowedPattern = new RegExp(`^(${allowedNames.replace(/\s+/g, "|").replaceAll("*", ".*")})$`);
    for (const name of names)
      if (!allowedPattern.test(name) && isCapability(name)) Reflect.deleteProperty(owner, name);
  }
  // Only check the names of classes. Reading a class makes the browser create it, which would delay the first
  // paint.
  const classes = Object.getOwnPropertyNames(window).filter((name) => /^([A-Z]|webkit)/.test(name));
  removeUnlisted(window, classes, allowed.classes);
  removeUnlisted(Navigator.prototype, Object.keys(Navigator.prototype), allowed.navigator);
  // Keep strings and numbers, such as the window's size.
  removeUnlisted(window, Object.keys(window), allowed.window, (name) => {
    const value: unknown = Reflect.get(window, name);
    return Object(value) === value;
  });
}
