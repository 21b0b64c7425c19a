import { type ComponentType, type ReactNode, useEffect, useState } from "react";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";

export interface LazyModule {
  /** The page's component once its module is there. */
  Page?: ComponentType;
  preload(): Promise<void>;
}

/** The splash doesn't wait for the styles of the pages; each page does. */
const pageStyles = import("#ui/styles/utilities.css");

export function lazyModule(load: () => Promise<{ default: ComponentType }>): LazyModule {
  let loading: Promise<void> | undefined;
  const module: LazyModule = {
    preload() {
      loading ??= Promise.all([load(), pageStyles]).then(
        ([loaded]) => {
          module.Page = loaded.default;
        },
        (failure) => {
          loading = undefined;
          throw failure;
        },
      );
      return loading;
    },
  };
  return module;
}

interface LazyPageProps {
  module: LazyModule;
  fallback?: ReactNode;
}

/**
 * Draws a page as soon as its module is there. React's own `lazy` would keep the placeholder up for 300 ms
 * at least, however fast the module loads.
 */
export function LazyPage({ module, fallback = <RowsSkeleton /> }: LazyPageProps) {
  const [Page, setPage] = useState(() => module.Page);
  const [failure, setFailure] = useState<unknown>();
  useEffect(() => {
    if (!Page) module.preload().then(() => setPage(() => module.Page), setFailure);
  }, [module, Page]);
  if (failure) throw failure;
  return Page ? <Page /> : fallback;
}
