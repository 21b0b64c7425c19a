import { type DefaultOptions, useQueryClient } from "@tanstack/react-query";
import { Fragment, type ReactNode, useEffect, useRef } from "react";
import { endLayoutSwitch, isLayoutSwitching, useLayoutStyle } from "./store.ts";

/** Recreates all pages when the layout changes, but prevents them from loading their data again. */
export function LayoutProvider({ children }: { children: ReactNode }) {
  const [style] = useLayoutStyle();
  const queryClient = useQueryClient();
  const originalOptions = useRef<DefaultOptions | null>(null);

  // Change the cache options while rendering, because the new pages start their queries before any effect runs here.
  if (isLayoutSwitching() && !originalOptions.current) {
    const options = queryClient.getDefaultOptions();
    originalOptions.current = options;
    queryClient.setDefaultOptions({
      ...options,
      queries: { ...options.queries, refetchOnMount: false, retryOnMount: false },
    });
  }

  useEffect(() => {
    endLayoutSwitch();
    if (originalOptions.current) queryClient.setDefaultOptions(originalOptions.current);
    originalOptions.current = null;
  });

  return <Fragment key={style}>{children}</Fragment>;
}
