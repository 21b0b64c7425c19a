import { useRoutes } from "react-router";
import { LEGACY_REDIRECTS, LegacyRedirect } from "./legacy-redirects.tsx";
import { NotFoundPage } from "./not-found-page.tsx";

const ROUTES = [
  ...LEGACY_REDIRECTS.map(([path, to]) => ({ path, element: <LegacyRedirect to={to} /> })),
  { path: "*", element: <NotFoundPage /> },
];

/** Redirects URLs from earlier releases, and shows a message for all others. */
export default function UnknownAddress() {
  return useRoutes(ROUTES);
}
