import { byLayout } from "#ui/layout/by-layout.tsx";

/** The long lists among the settings are compact in the sleek layout. */
export const ROWS = byLayout<{ density?: "compact" }>({ density: "compact" }, {});
