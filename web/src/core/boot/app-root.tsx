/*
 * Renders the router it is given under React's strict mode.
 */
import { StrictMode } from "react";
import type { DataRouter } from "react-router";
import { RouterProvider } from "react-router/dom";

export const AppRoot = ({ router }: { router: DataRouter }) => (
  <StrictMode>
    <RouterProvider router={router} />
  </StrictMode>
);
