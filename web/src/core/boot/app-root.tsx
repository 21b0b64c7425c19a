import { StrictMode } from "react";
import { RouterProvider } from "react-router/dom";
import { createAppRouter } from "./router.tsx";

const router = createAppRouter();

export const AppRoot = () => (
  <StrictMode>
    <RouterProvider router={router} />
  </StrictMode>
);
