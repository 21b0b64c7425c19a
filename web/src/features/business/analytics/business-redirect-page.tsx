/*
 * Redirects to the route for the `tab` query parameter, replacing the history entry so Back skips
 * this address.
 */
import { Navigate, useSearchParams } from "react-router";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { businessTabRoute } from "./profit-tabs.ts";

export function BusinessRedirectPage() {
  const [query] = useSearchParams();
  return (
    <>
      <Navigate replace to={businessTabRoute(query.get("tab"))} />
      <RowsSkeleton />
    </>
  );
}
