import { useMemo } from "react";
import { useLocation, useNavigate, useParams } from "react-router";

type ReadonlySearchParams = Omit<URLSearchParams, "append" | "delete" | "set" | "sort">;

interface AppRouter {
  push(to: string): void;
  replace(to: string): void;
  back(): void;
  forward(): void;
  /** Does nothing, because pages read their data through the query cache. */
  refresh(): void;
  /** Does nothing, because a page loads when the pointer reaches a link to it. */
  prefetch(to: string): void;
}

export function useAppRouter(): AppRouter {
  const navigate = useNavigate();
  return useMemo(
    () => ({
      push: (to) => void navigate(to),
      replace: (to) => void navigate(to, { replace: true }),
      back: () => void navigate(-1),
      forward: () => void navigate(1),
      refresh: () => {},
      prefetch: () => {},
    }),
    [navigate],
  );
}

/** For components that only navigate. */
export const useAppNavigate = (): AppRouter["push"] => useAppRouter().push;

export const usePathname = (): string => useLocation().pathname;

/** Returns the current query parameters. The object only changes when they do. */
export function useSearchParams(): ReadonlySearchParams {
  const { search } = useLocation();
  return useMemo(() => new URLSearchParams(search), [search]);
}

/** The parameters of the matched route, such as `asin` on "/research/:asin". */
export const useRouteParams = useParams;
