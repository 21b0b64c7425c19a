/** All requests that the page sends, by name. Each area of the service has its own module. */

export { after } from "./after.ts";
export * as endpoints from "./operations/index.ts";
export { type DataPlane, planeOf, planePrefix, savedSearchPlane } from "./plane.ts";
export { qk } from "./query-keys.ts";
