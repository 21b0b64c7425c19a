/*
 * Loads one repriced listing by the id in the route and shows it in three tabs, or shows a
 * skeleton or an error while there is no data. The loaded detail flows down to the header and the
 * tabs, with its currency provided around them. One set of commands, created next to the tab
 * state, is shared by the header, the error alert and the price history, so a failed command is
 * reported above whichever tab is open.
 */
import { useState } from "react";
import type { RepricerListingDetail } from "#core/api/records/repricer.ts";
import { useRouteParams } from "#core/page/router-hooks.ts";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { CurrencyProvider } from "#ui/money/money-currency.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { HeaderSkeleton, TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { RepricerErrorAlert, RepricerRoleNote } from "../parts/notices.tsx";
import { useRepricerDetail } from "../parts/queries.ts";
import { CompetitionTab } from "./competition-tab.tsx";
import { HistoryTab } from "./history-tab.tsx";
import { ALL_LISTINGS_LINK, ListingHeader } from "./listing-header.tsx";
import { SettingsTab } from "./settings-tab.tsx";
import { useListingCommands } from "./use-listing-commands.ts";

/**
 * Data is checked before the error, so a listing that is already loaded stays visible if a later
 * refetch fails. The key remounts the content when the id changes, which resets the selected tab
 * and the command state instead of carrying them over to another listing.
 */
export function RepricerListingPage() {
  const { id = "" } = useRouteParams();
  const { data, error, isLoading, refetch } = useRepricerDetail(id);
  if (data)
    return (
      <CurrencyProvider currency={data.settings.currency}>
        <Listing key={id} detail={data} />
      </CurrencyProvider>
    );
  return (
    <div className="grid gap-6">
      <h1 className="sr-only">Repriced listing</h1>
      {isLoading ? (
        <>
          <HeaderSkeleton />
          <TableSkeleton rows={6} />
        </>
      ) : (
        <ErrorState
          error={error}
          dataName="this listing"
          recordType="listing"
          onRetry={refetch}
          back={ALL_LISTINGS_LINK}
        />
      )}
    </div>
  );
}

function Listing({ detail }: { detail: RepricerListingDetail }) {
  const commands = useListingCommands(detail);
  // The tab is plain component state: it isn't in the address, and a newly opened listing starts
  // on Competition.
  const [tab, setTab] = useState("competition");
  return (
    <Tabs value={tab} onValueChange={setTab} className="block">
      <ListingHeader
        detail={detail}
        commands={commands}
        tabs={
          <TabsList aria-label="Listing views">
            <TabsTrigger value="competition" count={detail.diagnostics.length || undefined}>
              Competition
            </TabsTrigger>
            <TabsTrigger value="history">Price history</TabsTrigger>
            <TabsTrigger value="settings">Settings</TabsTrigger>
          </TabsList>
        }
      />
      <div className="grid gap-4">
        <RepricerRoleNote />
        {detail.settings.price_state === "unknown" && (
          <Callout variant="caution" role="status">
            The last price change's outcome is unknown. The next submission re-reads the listing from Amazon
            first.
          </Callout>
        )}
        <RepricerErrorAlert error={commands.error} />
        <TabsContent value="competition">
          <CompetitionTab detail={detail} />
        </TabsContent>
        <TabsContent value="history">
          <HistoryTab detail={detail} submit={commands.submit} />
        </TabsContent>
        <TabsContent value="settings">
          <SettingsTab detail={detail} />
        </TabsContent>
      </div>
    </Tabs>
  );
}
