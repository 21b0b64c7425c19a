import { Suspense, useEffect, useState } from "react";
import { Navigate, useLocation, useOutlet } from "react-router";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { getActiveWorkspaceId, sessionStore } from "#core/session/session-store.ts";
import { KeepaSheetHost } from "#features/keepa/keepa-sheet-host.tsx";
import { useUnsentBoxesNotice } from "#features/shipments/use-unsent-boxes-notice.ts";
import { useSendUnsentLeadEdits } from "#features/sourcing/use-send-unsent-lead-edits.ts";
import { setFrameFooter } from "#frame/frame-footer.tsx";
import { SignedInShell } from "#frame/signed-in-shell.tsx";
import { getUrlAfterSwitch } from "#shared/app-routes.ts";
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

/**
 * Returns the URL to open instead of the current one if that was opened in another workspace. Otherwise, the page would
 * repeat its requests, and some of them cost tokens.
 */
function useUrlAfterSwitch(): string | undefined {
  const { key, pathname, search } = useLocation();
  const [workspaceByHistoryKey] = useState(() => new Map<string, string>());
  const workspaceId = getActiveWorkspaceId();
  useEffect(() => {
    if (workspaceId && !workspaceByHistoryKey.has(key)) workspaceByHistoryKey.set(key, workspaceId);
  }, [workspaceByHistoryKey, key, workspaceId]);
  if ((workspaceByHistoryKey.get(key) ?? workspaceId) === workspaceId) return undefined;
  const url = getUrlAfterSwitch(pathname, search);
  return url === pathname + search ? undefined : url;
}

/** Recreates the page for each workspace, so that unsaved input from one can't be saved in another. */
export default function SignedInFrame() {
  const { me, meLoading } = useAuth();
  const { generation } = sessionStore.use();
  const [initialGeneration] = useState(generation);
  const urlAfterSwitch = useUrlAfterSwitch();
  useSendUnsentLeadEdits();
  useUnsentBoxesNotice();
  return (
    <TooltipProvider>
      <SignedInShell>
        {urlAfterSwitch ? (
          <Navigate replace to={urlAfterSwitch} />
        ) : (
          <CurrencyProvider key={generation} currency={me?.currency}>
            {/* After a switch, wait until the new workspace's currency is known. The first page appears without waiting. */}
            {meLoading && generation !== initialGeneration ? <RowsSkeleton /> : <PageOutlet />}
            <KeepaSheetHost />
          </CurrencyProvider>
        )}
      </SignedInShell>
    </TooltipProvider>
  );
}
