/** Every request the page sends, by name; one module for each area of the service. */

export { after } from "./after.ts";
export * as endpoints from "./operations/index.ts";
export { type DataPlane, planeOf, planePrefix, savedSearchPlane } from "./plane.ts";
export { qk } from "./query-keys.ts";
