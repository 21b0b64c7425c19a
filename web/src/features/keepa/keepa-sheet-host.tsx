import { lazy, Suspense, useLayoutEffect } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { Contained } from "#ui/status/contained.tsx";
import { closeKeepaSheet, useKeepaSheetAsin } from "./keepa-sheet-store.ts";
import { useKeepaLinkInterception } from "./sheet/link-interception.ts";

const Sheet = lazy(async () => ({
  default: (await import("./keepa-analysis-sheet.tsx")).KeepaAnalysisSheet,
}));

/** Draws the sheet that `openKeepaSheet` asks for. It ends with the page and the workspace it was opened in. */
export function KeepaSheetHost() {
  const asin = useKeepaSheetAsin();
  const path = usePathname();
  useKeepaLinkInterception();
  // Before the next page's effects, which may open a sheet of their own.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the path changes
  useLayoutEffect(() => closeKeepaSheet, [path]);

  return (
    asin && (
      <Contained thing="the Keepa analysis">
        <Suspense>
          <Sheet asin={asin} onOpenChange={closeKeepaSheet} />
        </Suspense>
      </Contained>
    )
  );
}
