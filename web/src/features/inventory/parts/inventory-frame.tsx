/*
 * Builds the common frame around the inventory pages: header, sub-navigation, sync button,
 * currency and notices about the Amazon connection and the listings report. The overview decides
 * which notice appears, and the mutations supply the sync and the check of the report. While the
 * report is pending, the notice runs its own timer, which lives only as long as the notice is on
 * screen. The page's own content comes below the notices and is shown whatever their state.
 */
import { RefreshCw } from "lucide-react";
import { type ReactNode, useEffect } from "react";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import { Button, type ButtonProps } from "#ui/controls/button.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { CurrencyProvider } from "#ui/money/money-currency.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { INVENTORY_SUB_NAV, SubNav } from "#ui/page/sub-nav.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { ConnectionNeeded } from "#ui/status/states.tsx";
import type { InventoryMutations } from "../data/use-inventory.ts";

/**
 * The time between two automatic checks of a pending report, 45 seconds.
 */
const LISTINGS_CHECK_MS = 45_000;

export const InventorySubNav = ({ note }: { note?: ReactNode }) => (
  <SubNav label="Inventory views" items={INVENTORY_SUB_NAV} note={note} />
);

interface InventoryFrameHeaderProps {
  title: string;
  about: string;
  /**
   * Undefined as long as there is no data. The frame still renders then, but without a listings
   * notice and with an undefined currency.
   */
  overview: InventoryOverview | undefined;
  mutations: InventoryMutations;
  /** The page's own actions. */
  pageActions?: ReactNode;
  /**
   * Placed above the notices, whereas children come below them.
   */
  metrics?: ReactNode;
  /** Shown next to the time of the last sync. */
  explainer?: ReactNode;
  children: ReactNode;
}

/** The frame of all pages that show the overview, with the last sync, the sync button and the currency. */
export function InventoryFrameHeader({
  title,
  about,
  overview,
  mutations,
  pageActions,
  metrics,
  explainer,
  children,
}: InventoryFrameHeaderProps) {
  const { sync, syncError, checkListings } = mutations;
  const syncAge = useAge(overview?.fba_as_of);
  // A demo account gets undefined here, so neither the "pending" nor the "failed" notice can
  // match, whatever status the overview holds.
  const listingsStatus = overview?.is_demo ? undefined : overview?.listings_status;
  return (
    <CurrencyProvider currency={overview?.currency}>
      <PageHeader
        title={title}
        about={about}
        secondaryActions={pageActions}
        primaryAction={<SyncButton sync={sync} />}
        tabs={
          <InventorySubNav
            note={
              <span className="flex items-center gap-2">
                {explainer}
                {syncAge && `FBA stock synced ${syncAge}`}
              </span>
            }
          />
        }
      />
      <div className="grid gap-5">
        {metrics}
        {syncError && <ConnectionNeeded capability={syncError.capability} reason={syncError.reason} />}
        {listingsStatus === "pending" && <PendingListingsNotice checkListings={checkListings} />}
        {listingsStatus === "failed" && (
          <Callout role="status" variant="down">
            Amazon couldn't produce your listings report, so FBM quantities and listing prices may be out of
            date. Sync from Amazon to try again.
          </Callout>
        )}
        {children}
      </div>
    </CurrencyProvider>
  );
}

type SyncButtonProps = Pick<InventoryMutations, "sync"> & Pick<ButtonProps, "variant" | "size">;

/**
 * The pending state comes from the mutation and not from the button, so all buttons given the same
 * sync are disabled together while it runs.
 */
export const SyncButton = ({ sync, variant = "primary", size }: SyncButtonProps) => (
  <Button
    variant={variant}
    size={size}
    loading={sync.pending}
    disabled={sync.pending}
    onClick={() => sync.run()}
  >
    <RefreshCw aria-hidden="true" />
    Sync from Amazon
  </Button>
);

/** Puts a callout's buttons at the end of the line. */
export const CALLOUT_ROW_CLASS = "flex items-center justify-between gap-4 py-2";

/**
 * Says that Amazon is preparing the report. If the user's role allows it, checks regularly whether the report is ready.
 */
function PendingListingsNotice({
  checkListings: { run, pending },
}: {
  checkListings: InventoryMutations["checkListings"];
}) {
  // Decides only whether the timer runs. The notice itself is shown either way.
  const canCheck = useCanEdit();
  // A changed run or canCheck clears the timer and starts a new 45-second wait. If run were a new
  // function on every render, frequent renders could keep postponing the check.
  useEffect(() => {
    if (!canCheck) return;
    // Checks by the timer pass quiet as true, and a click on the button passes false, so run can
    // tell a background check from one the user asked for.
    const timer = setInterval(() => run({ quiet: true }), LISTINGS_CHECK_MS);
    // Stops the checks when the notice disappears, for example because the status is no longer
    // "pending". Without this, the timer would go on after the notice is gone.
    return () => clearInterval(timer);
  }, [run, canCheck]);

  return (
    <Callout role="status" variant="amazon" className={CALLOUT_ROW_CLASS}>
      <p>
        Amazon is preparing your listings report. FBM quantities and listing prices update when it's ready,
        usually within a few minutes.
      </p>
      <Button size="sm" loading={pending} disabled={pending} onClick={() => run({ quiet: false })}>
        Check again
      </Button>
    </Callout>
  );
}
