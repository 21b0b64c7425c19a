import { Suspense, useState } from "react";
import { useOutlet } from "react-router";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { sessionStore } from "#core/session/session-store.ts";
import { KeepaSheetHost } from "#features/keepa/keepa-sheet-host.tsx";
import { useUnsentBoxesNotice } from "#features/shipments/use-unsent-boxes-notice.ts";
import { useSendUnsentLeadEdits } from "#features/sourcing/use-send-unsent-lead-edits.ts";
import { setFrameFooter } from "#frame/frame-footer.tsx";
import { SignedInShell } from "#frame/signed-in-shell.tsx";
import { CurrencyProvider } from "#ui/money/money-currency.tsx";
import { TooltipProvider } from "#ui/overlay/tooltip.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { VersionBadge } from "./version-badge.tsx";

setFrameFooter(VersionBadge);

function PageOutlet() {
  const page = useOutlet();
  return (
    <Suspense fallback={<RowsSkeleton />}>
      <RetryErrorBoundary contentName="this page">{page}</RetryErrorBoundary>
    </Suspense>
  );
}

/** Recreates the page for each workspace, so that unsaved input from one can't be saved in another. */
export default function SignedInFrame() {
  const { me, meLoading } = useAuth();
  const { generation } = sessionStore.use();
  const [initialGeneration] = useState(generation);
  useSendUnsentLeadEdits();
  useUnsentBoxesNotice();
  return (
    <TooltipProvider>
      <SignedInShell>
        <CurrencyProvider key={generation} currency={me?.currency}>
          {/* After a switch, wait until the new workspace's currency is known. The first page appears without waiting. */}
          {meLoading && generation !== initialGeneration ? <RowsSkeleton /> : <PageOutlet />}
          <KeepaSheetHost />
        </CurrencyProvider>
      </SignedInShell>
    </TooltipProvider>
  );
}
