import { useRoutes } from "react-router";
import { LEGACY_REDIRECTS, LegacyRedirect } from "./legacy-redirects.tsx";
import { NotFoundPage } from "./not-found-page.tsx";

const ROUTES = [
  ...LEGACY_REDIRECTS.map(([path, to]) => ({ path, element: <LegacyRedirect to={to} /> })),
  { path: "*", element: <NotFoundPage /> },
];

/** An address without a page is one of an earlier release, or none. */
export default function UnknownAddress() {
  return useRoutes(ROUTES);
}
