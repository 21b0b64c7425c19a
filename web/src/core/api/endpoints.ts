/**
 * Every request the page sends, by name. Each lives in a module of its area, so that a page loads only the
 * areas it uses.
 */
export * as endpoints from "./operations/index.ts";
export { type DataPlane, planeOf, planePrefix, savedSearchPlane } from "./plane.ts";
export { qk } from "./query-keys.ts";
