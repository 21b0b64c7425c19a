/** All requests that the page sends, by name. Each area of the service has its own module. */

export { affectedBy } from "./affected-by.ts";
export * as endpoints from "./operations/index.ts";
export { type DataPlane, planeOf, planePrefix, savedSearchPlane } from "./plane.ts";
export { qk } from "./query-keys.ts";
