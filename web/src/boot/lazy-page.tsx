import { type ComponentType, type ReactNode, useEffect, useState } from "react";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";

export interface LazyModule {
  /** The page's component, once its module has loaded. */
  Page?: ComponentType;
  preload(): Promise<void>;
}

/** The styles that all pages need. They load separately, because the splash screen doesn't need them. */
const pageStyles = import("#ui/styles/utilities.css");

export function createLazyModule(load: () => Promise<{ default: ComponentType }>): LazyModule {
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
 * Renders a page as soon as its module has loaded. React's own `lazy` would show the placeholder for at least 300 ms,
 * even if the module loads faster.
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
