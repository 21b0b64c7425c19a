/*
 * Shows the watchlists page: a rail of lists beside the panels of the selected one. useWatchlists
 * loads both planes and reduces them to one set of entries, each with a key, a name and its lists,
 * so the rendering code hardly needs to know whether planes are merged. The page itself stores
 * only the chosen key and works out the selected entry on each render. Changing the list or the
 * plane first goes through confirmClose, so unsaved input in the content area can stop it.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import type { DataPlane } from "#core/api/endpoints.ts";
import { watchlistsQuery } from "#core/api/queries.ts";
import { confirmClose } from "#core/session/leaving.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { ClosingPartContext, useClosingPart } from "#ui/hooks/use-leave-guard.ts";
import { ListSidebar, ListSidebarEntry, ListSidebarLayout } from "#ui/page/list-sidebar.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { formatResearchLabel, PlaneSwitch } from "#ui/product/data-plane.tsx";
import { groupListsByName, planeCount, useRecordPlane } from "#ui/product/record-planes.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { NEW_WATCHLIST_FIELD_ID, NewWatchlistForm } from "./watchlist-forms.tsx";
import { WatchlistPanel } from "./watchlist-panel.tsx";

const DESCRIPTION = "Products you're keeping an eye on, each with the most you'd pay for it.";

const usePlaneLists = (plane: DataPlane) => useQuery(watchlistsQuery(plane));

/** The entries in the rail: the watchlists of one plane, or of both planes, grouped by name. */
function useWatchlists() {
  // Both planes are queried whichever one is shown, because the counts need both and hooks must
  // run in a fixed order.
  const queries = { amazon: usePlaneLists("amazon"), keepa: usePlaneLists("keepa") };
  const getCount = (plane: DataPlane) => planeCount(queries[plane], ({ length }) => length);
  const counts = { amazon: getCount("amazon"), keepa: getCount("keepa") };
  const planeChoice = useRecordPlane(counts);
  const { plane, merged, settled } = planeChoice;
  const activeQueries = merged ? [queries.amazon, queries.keepa] : [queries[plane]];
  // A query that failed but still holds earlier data doesn't count as failed, so an unsuccessful
  // refresh leaves the lists on screen.
  const failedQuery = activeQueries.find(({ data, isError }) => isError && !data);
  // Merged entries are keyed by trimmed, lowercase name ("Toys" gives "toys") and can hold lists
  // of both planes. In a single plane the key is the list id, and the one list is wrapped in an
  // array with its plane added, so both cases have the same shape.
  const entries = merged
    ? groupListsByName({ amazon: queries.amazon.data, keepa: queries.keepa.data }).map((group) => ({
        ...group,
        key: group.name.trim().toLowerCase(),
      }))
    : (queries[plane].data ?? []).map((list) => ({
        key: list.id,
        name: list.name,
        lists: [{ ...list, plane }],
      }));
  // A failure ends the loading state even if the other plane is still pending, so the error
  // appears instead of an endless skeleton.
  const isLoading = !settled || (!failedQuery && activeQueries.some(({ data }) => !data));
  return { ...planeChoice, counts, entries, isLoading, failedQuery };
}

export function WatchlistsPage() {
  const { plane, merged, counts, entries, isLoading, failedQuery, ...planeChoice } = useWatchlists();
  const [chosenKey, setChosenKey] = useState<string>();
  // Falls back to the first entry if nothing was chosen or the chosen key is gone, for example
  // after the list was deleted. It is undefined only when there are no entries.
  const selected = entries.find(({ key }) => key === chosenKey) ?? entries[0];
  const noun = `${formatResearchLabel(merged ? "both" : plane)} watchlists`;

  /** Switching lists would discard a product that is being entered, so this asks the user first. */
  const closingPart = useClosingPart();
  // Choosing the current list again does nothing, so it never raises the question.
  async function chooseList(key: string) {
    if (key !== selected?.key && (await confirmClose(closingPart))) setChosenKey(key);
  }
  // The question comes before any change, so a refusal leaves both plane and list as they were.
  // The key is cleared afterwards because it belongs to the entries of the previous view.
  async function choosePlane(newPlane: DataPlane) {
    if (!(await confirmClose(closingPart))) return;
    planeChoice.choose(newPlane);
    setChosenKey(undefined);
  }

  // Loading is tested first, because entries can be empty until the data arrives and the rail
  // would then claim that there are no watchlists.
  function renderRail() {
    if (isLoading)
      return (
        <div className="@max-5xl/main:h-8 @max-5xl/main:w-80 @max-5xl/main:overflow-hidden">
          <RowsSkeleton rows={3} />
        </div>
      );
    if (failedQuery || !selected) {
      return (
        <p role="status" className="px-2.5 text-ink-3 text-label">
          {failedQuery ? "This list couldn't load." : `No ${noun} yet.`}
        </p>
      );
    }
    // The count covers the whole group: lists of 9 and 4 products with the same name show 13.
    return (
      <ListSidebar label={noun} hasScrollArea>
        {entries.map(({ key, name, lists }) => (
          <ListSidebarEntry
            key={key}
            name={name}
            count={sumBy(lists, ({ items }) => items.length)}
            isCurrent={key === selected.key}
            onChoose={() => chooseList(key)}
          />
        ))}
      </ListSidebar>
    );
  }

  // Tests the states in the same order as the rail, so the two sides agree. The panel key contains
  // plane and id, so equal ids in two planes stay distinct and another list starts with a fresh
  // add form.
  function renderContent() {
    if (isLoading) return <TableSkeleton rows={6} />;
    if (failedQuery)
      return (
        <ErrorState
          dataName="your watchlists"
          error={failedQuery.error}
          onRetry={() => failedQuery.refetch()}
        />
      );
    if (selected)
      return selected.lists.map((list) => <WatchlistPanel key={`${list.plane} ${list.id}`} list={list} />);
    // The name field lives in the sidebar form, outside this function, so the button reaches it by
    // id. Nothing happens if the field isn't on the page.
    return (
      <EmptyState
        title={`No ${noun} yet`}
        actions={
          <Button
            type="button"
            variant="primary"
            size="sm"
            onClick={() => document.getElementById(NEW_WATCHLIST_FIELD_ID)?.focus()}
          >
            Create your first watchlist
          </Button>
        }
      >
        Make one list per sourcing idea, like “Q4 toys” or “Supplier X follow-ups”. Add ASINs with the most
        you'd pay, then add a rule in Alert rules to hear when one is worth buying.
      </EmptyState>
    );
  }

  // Only the content is wrapped in the closing part. The new-list form stays outside it and stays
  // mounted, so choosing another list keeps a half-typed name. That form creates its list in the
  // current plane, even while both planes are merged.
  return (
    <>
      <PageHeader
        title="Watchlists"
        description={DESCRIPTION}
        about={`${DESCRIPTION} Pair a list with an alert to hear when one becomes worth buying.`}
        status={
          planeChoice.showSwitch && (
            <PlaneSwitch label="Watchlists" value={plane} counts={counts} onChange={choosePlane} />
          )
        }
      />
      <ListSidebarLayout
        heading="Your lists"
        sidebar={
          <>
            {renderRail()}
            <NewWatchlistForm plane={plane} />
            <p className="mt-1 text-ink-3 text-label">
              Get a heads-up when a watched product gets cheaper or becomes eligible:{" "}
              <Link href="/alerts" className="text-accent-text underline underline-offset-2">
                Create an alert
              </Link>
              .
            </p>
          </>
        }
      >
        <ClosingPartContext value={closingPart}>{renderContent()}</ClosingPartContext>
      </ListSidebarLayout>
    </>
  );
}
