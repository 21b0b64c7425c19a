import { lazy, Suspense, useLayoutEffect } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { closeKeepaSheet, useKeepaSheetAsin } from "./keepa-sheet-store.ts";
import { useKeepaLinkInterception } from "./sheet/link-interception.ts";

const Sheet = lazy(async () => ({
  default: (await import("./keepa-analysis-sheet.tsx")).KeepaAnalysisSheet,
}));

/** Shows the sheet that `openKeepaSheet` requests. It closes when the user leaves the page or the workspace. */
export function KeepaSheetHost() {
  const asin = useKeepaSheetAsin();
  const path = usePathname();
  useKeepaLinkInterception();
  // Closes the sheet before the next page's effects run, because they may open another one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the path changes
  useLayoutEffect(() => () => closeKeepaSheet(), [path]);

  return (
    asin && (
      <RetryErrorBoundary contentName="the Keepa analysis">
        <Suspense>
          <Sheet asin={asin} onOpenChange={closeKeepaSheet} />
        </Suspense>
      </RetryErrorBoundary>
    )
  );
}
