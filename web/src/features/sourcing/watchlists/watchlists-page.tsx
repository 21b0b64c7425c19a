import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import type { DataPlane } from "#core/api/endpoints.ts";
import { watchlistsQuery } from "#core/api/queries.ts";
import { mayClose } from "#core/session/leaving.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { InClosingPart, useClosingPart } from "#ui/hooks/use-leave-guard.ts";
import { ListRail, ListRailEntry, ListRailNav } from "#ui/page/list-rail.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { PlaneSwitch, researchLabel } from "#ui/product/data-plane.tsx";
import { groupListsByName, planeCount, useRecordPlane } from "#ui/product/record-planes.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { NEW_WATCHLIST_FIELD, NewWatchlistForm } from "./watchlist-forms.tsx";
import { WatchlistPanel } from "./watchlist-panel.tsx";

const DESCRIPTION = "Products you're keeping an eye on, each with the most you'd pay for it.";

const useListsOf = (plane: DataPlane) => useQuery(watchlistsQuery(plane));

/** The entries in the rail: the watchlists of one plane, or of both planes, grouped by name. */
function useWatchlists() {
  const reads = { amazon: useListsOf("amazon"), keepa: useListsOf("keepa") };
  const countOf = (plane: DataPlane) => planeCount(reads[plane], ({ length }) => length);
  const counts = { amazon: countOf("amazon"), keepa: countOf("keepa") };
  const choice = useRecordPlane(counts);
  const { plane, merged, settled } = choice;
  const needed = merged ? [reads.amazon, reads.keepa] : [reads[plane]];
  const failed = needed.find(({ data, isError }) => isError && !data);
  const entries = merged
    ? groupListsByName({ amazon: reads.amazon.data, keepa: reads.keepa.data }).map((group) => ({
        ...group,
        key: group.name.trim().toLowerCase(),
      }))
    : (reads[plane].data ?? []).map((list) => ({
        key: list.id,
        name: list.name,
        lists: [{ ...list, plane }],
      }));
  const isLoading = !settled || (!failed && needed.some(({ data }) => !data));
  return { ...choice, counts, entries, isLoading, failure: failed };
}

export function WatchlistsPage() {
  const { plane, merged, counts, entries, isLoading, failure, ...planes } = useWatchlists();
  const [chosen, setChosen] = useState<string>();
  const selected = entries.find(({ key }) => key === chosen) ?? entries[0];
  const noun = `${researchLabel(merged ? "both" : plane)} watchlists`;

  /** Switching lists would discard a product that is being entered, so this asks the user first. */
  const open = useClosingPart();
  const choose = async (key: string) => key !== selected?.key && (await mayClose(open)) && setChosen(key);
  async function choosePlane(other: DataPlane) {
    if (!(await mayClose(open))) return;
    planes.choose(other);
    setChosen(undefined);
  }

  function rail() {
    if (isLoading)
      return (
        <div className="@max-5xl/main:h-8 @max-5xl/main:w-80 @max-5xl/main:overflow-hidden">
          <RowsSkeleton rows={3} />
        </div>
      );
    if (failure || !selected) {
      return (
        <p role="status" className="px-2.5 text-ink-3 text-label">
          {failure ? "This list couldn't load." : `No ${noun} yet.`}
        </p>
      );
    }
    return (
      <ListRailNav label={noun} long>
        {entries.map(({ key, name, lists }) => (
          <ListRailEntry
            key={key}
            name={name}
            count={lists.flatMap(({ items }) => items).length}
            current={key === selected.key}
            onChoose={() => choose(key)}
          />
        ))}
      </ListRailNav>
    );
  }

  function content() {
    if (isLoading) return <TableSkeleton rows={6} />;
    if (failure)
      return <ErrorState thing="your watchlists" error={failure.error} onRetry={() => failure.refetch()} />;
    if (selected)
      return selected.lists.map((list) => <WatchlistPanel key={`${list.plane} ${list.id}`} list={list} />);
    return (
      <EmptyState
        title={`No ${noun} yet`}
        actions={
          <Button
            type="button"
            variant="primary"
            size="sm"
            onClick={() => document.getElementById(NEW_WATCHLIST_FIELD)?.focus()}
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

  return (
    <>
      <PageHeader
        title="Watchlists"
        description={DESCRIPTION}
        about={`${DESCRIPTION} Pair a list with an alert to hear when one becomes worth buying.`}
        status={
          planes.showSwitch && (
            <PlaneSwitch label="Watchlists" value={plane} counts={counts} onChange={choosePlane} />
          )
        }
      />
      <ListRail
        heading="Your lists"
        rail={
          <>
            {rail()}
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
        <InClosingPart value={open}>{content()}</InClosingPart>
      </ListRail>
    </>
  );
}
