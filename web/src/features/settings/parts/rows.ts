import { byLayout } from "#ui/layout/by-layout.tsx";

/** The sleek layout uses compact rows for the long lists in the settings. */
export const ROW_OPTIONS = byLayout<{ density?: "compact" }>({ density: "compact" }, {});
