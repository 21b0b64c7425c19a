/*
 * Shows the listings and submissions tabs under one header, with a button that imports the
 * seller's listings from Amazon. The URL holds the view: `useUrlState` reads the tab, the open
 * record and the SKU filter from the query, and the tabs report selections back through
 * `changeView`, which writes them to the address. The listings tab also reports the last import
 * upwards, because the line about it sits in the header. Both tabs share one `details` guard, so
 * unsaved input in a details panel is asked about before the view changes.
 */
import { Download, Plus, Upload } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import type { ListingImport } from "#core/api/records/listings.ts";
import { confirmClose } from "#core/session/leaving.ts";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { isSame } from "#ui/form/values.ts";
import { useClosingPart } from "#ui/hooks/use-leave-guard.ts";
import { type UrlFormat, useUrlState } from "#ui/hooks/use-url-state.ts";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { listingsMutations, useListingsMutation } from "../data/mutations.ts";
import { DEMO_WORKSPACE_NOTICE, useIsDemoWorkspace, useListingPermissions } from "../data/permissions.ts";
import { ListingErrorAlert, ListingRoleNotice, Note } from "../parts/notices.tsx";
import { ListingsPageFrame } from "../parts/page-frame.tsx";
import { ListingsTab } from "./listings/listings-tab.tsx";
import { SubmissionsTab } from "./submissions/submissions-tab.tsx";

const LISTINGS_PAGE_ABOUT =
  "Your Amazon offers with their status and what Amazon reports about each, plus every offer you sent or saved. Opening this page never contacts Amazon; Import my listings and the actions on a listing do.";

/**
 * In the last three fields, null means that nothing is selected or filtered.
 */
type View = { tab: string } & Record<"listing" | "submission" | "sku", string | null>;

/**
 * Serves both as the view of a bare address and as the base for switching tabs.
 */
const INITIAL_VIEW: View = { tab: "listings", listing: null, submission: null, sku: null };

const URL_FORMAT: UrlFormat<View> = {
  // Any tab other than "submissions" falls back to the listings, so a mistyped link still opens.
  // An empty parameter such as `listing=` counts as none.
  read: (query) => ({
    tab: query.get("tab") === "submissions" ? "submissions" : "listings",
    listing: query.get("listing") || null,
    submission: query.get("submission") || null,
    sku: query.get("sku") || null,
  }),
  // Leaves the default tab out, so the plain listings view has the address `/listings`, while the
  // other tab gives `/listings?tab=submissions`.
  write: (view) => ({ ...view, tab: view.tab === INITIAL_VIEW.tab ? null : view.tab }),
};

/**
 * Reports the counts of a finished import. An incomplete one gets a neutral toast with the
 * service's message, so that partial counts don't look like a full success.
 */
function showImportResult({ items, created, updated, removed, complete, message }: ListingImport): void {
  // A count that is undefined is shown as 0.
  const formatNumber = (number = 0) => formatInteger(number);
  const text = `Imported ${formatNumber(items)} listings: ${formatNumber(created)} new, ${formatNumber(updated)} updated, ${formatNumber(removed)} removed.`;
  if (complete) toast.success(text);
  else toast(`${text} ${message ?? ""}`.trim());
}

/**
 * Renders the page and keeps its tab under the control of the URL. Selecting a record passes only
 * that field to `changeView`, so the tab and the SKU filter stay as they are.
 */
export function ListingsPage() {
  const { canDraft } = useListingPermissions();
  const isDemo = useIsDemoWorkspace();
  const [view, changeView] = useUrlState(INITIAL_VIEW, URL_FORMAT);
  // Undefined means that the listings tab hasn't reported yet, and null that there has been no
  // import. The header shows nothing for the first and "Not imported yet" for the second, so the
  // two must stay distinct.
  const [lastImport, setLastImport] = useState<ListingImport | null>();
  // While this is pending the button is disabled, so a second import can't be started from it. A
  // failure appears in the alert above the tabs.
  const importMutation = useListingsMutation(listingsMutations.importListings, {
    key: ["listings", "import"],
    fallbackMessage: "Import failed",
    onSuccess: showImportResult,
  });
  /** Closing the details discards a typed price, so this asks the user first. */
  const details = useClosingPart((query) => !isSame(URL_FORMAT.read(query), view));
  // Switches only if the user agrees to close the details. Starting from `INITIAL_VIEW` drops the
  // open record and the SKU filter: `?tab=submissions&sku=A1&submission=7` becomes `/listings`
  // when the listings tab is chosen.
  const showTab = async (tab: string) =>
    (await confirmClose(details)) && changeView({ ...INITIAL_VIEW, tab });

  // The tabs are controlled by `view.tab`, so if the user declines to close the details, the old
  // tab simply stays selected.
  return (
    <Tabs value={view.tab} onValueChange={showTab} className="block">
      <ListingsPageFrame
        title="Listings"
        description={LISTINGS_PAGE_ABOUT}
        actions={
          <>
            {canDraft && (
              <Button
                variant="ghost"
                disabled={importMutation.pending || isDemo}
                loading={importMutation.pending}
                title={isDemo ? DEMO_WORKSPACE_NOTICE : undefined}
                onClick={() => importMutation.run()}
              >
                <Download aria-hidden="true" />
                {importMutation.pending ? "Importing… this can take a while" : "Import my listings"}
              </Button>
            )}
            <LinkButton href="/listings/bulk" variant="ghost">
              <Upload aria-hidden="true" />
              Bulk upload
            </LinkButton>
          </>
        }
        primaryAction={
          <LinkButton href="/listings/new" variant="primary">
            <Plus aria-hidden="true" />
            New offer
          </LinkButton>
        }
        tabs={
          <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2">
            <TabsList variant="segment" aria-label="Listings or submissions">
              <TabsTrigger value="listings">Listings</TabsTrigger>
              <TabsTrigger value="submissions">Submissions</TabsTrigger>
            </TabsList>
            {view.tab === "listings" && lastImport !== undefined && (
              <LastImportLine lastImport={lastImport} />
            )}
          </div>
        }
      >
        <div className="grid gap-3">
          <ListingErrorAlert error={importMutation.error} />
          {!canDraft && <ListingRoleNotice />}
          <TabsContent value="listings">
            <ListingsTab
              details={details}
              selectedId={view.listing}
              onSelect={(listing) => changeView({ listing })}
              onLastImportChange={setLastImport}
            />
          </TabsContent>
          <TabsContent value="submissions">
            <SubmissionsTab
              details={details}
              selectedId={view.submission}
              onSelect={(submission) => changeView({ submission })}
              sku={view.sku}
              onShowAllSkus={() => changeView({ sku: null })}
            />
          </TabsContent>
        </div>
      </ListingsPageFrame>
    </Tabs>
  );
}

/**
 * Tells when the last import ended and how many listings it read, with wording for a missing time
 * or count. The exact time is there for screen readers, as the visible text gives only the age.
 * `relative` keeps that absolutely positioned, hidden text inside the line.
 */
const LastImportLine = ({ lastImport }: { lastImport: ListingImport | null }) => (
  <Note title={lastImport?.message ?? undefined} className="relative flex items-center gap-1.5">
    <PlaneMark plane="amazon" />
    {lastImport ? (
      <span>
        Last import <Age timestamp={lastImport.finished_at} fallback="at an unknown time" />:{" "}
        {formatInteger(lastImport.items) ?? "an unknown number of"} listings
        {!lastImport.complete && ", incomplete"}
        {lastImport.message && `. ${lastImport.message}`}
        {lastImport.finished_at && (
          <span className="sr-only"> ({formatDateTime(lastImport.finished_at)})</span>
        )}
      </span>
    ) : (
      "Not imported yet. Import my listings reads every listing in your Amazon seller account."
    )}
  </Note>
);
