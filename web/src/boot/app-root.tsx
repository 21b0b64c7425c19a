/*
 * Renders the given router in strict mode, which repeats effects in development.
 */
import { StrictMode } from "react";
import { type DataRouter, RouterProvider } from "react-router";

export const AppRoot = ({ router }: { router: DataRouter }) => (
  <StrictMode>
    <RouterProvider router={router} />
  </StrictMode>
);
