/*
 * Lists the strategies of one channel and opens the editor or the delete dialog for them. The page
 * owns three pieces of state: the channel, which selects the query; the strategy being edited; and
 * the strategy to delete. The last two double as open flags, with undefined meaning closed. New,
 * duplicate, edit and view all go through the same editor and differ in the initial strategy they
 * pass. Users without write permission can open strategies but get no menu and no button for a new
 * one.
 */
import { Copy, Plus, Star, Trash2 } from "lucide-react";
import { useState } from "react";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { RepricerChannel, Strategy } from "#core/api/records/repricer-strategies.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useCurrencyLabelFormatter } from "#ui/money/money-currency.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { type RowActionSet, RowButtons } from "#ui/table/row-actions.tsx";
import { RepricerStatusBadge } from "../parts/badges.tsx";
import { RepricerRoleNote, SendingNote } from "../parts/notices.tsx";
import { RepricerPageFrame } from "../parts/page-frame.tsx";
import { useRepricerStrategies } from "../parts/queries.ts";
import { useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { CHANNELS, getChannelName } from "../parts/vocabulary.ts";
import { DEFAULT_STRATEGY_CONFIG } from "../strategy-config.ts";
import { getStrategyKindLabel } from "./options.ts";
import { strategySummary } from "./plain-words.ts";
import { type InitialStrategy, StrategyEditor } from "./strategy-editor.tsx";

/**
 * Gives "1 listing uses it", but "0 listings use it" and "3 listings use it". The column tooltip
 * and the delete dialog share it.
 */
const formatUsage = ({ listings }: Strategy) =>
  `${listings} ${listings === 1 ? "listing uses" : "listings use"} it`;

/**
 * A component of its own because the formatter is a hook, and the column's `cell` is a plain
 * function outside any component. It adapts the "$" labels that `strategySummary` writes.
 */
function StrategySummary({ config }: Pick<Strategy, "config">) {
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  return formatCurrencyLabel(strategySummary(config));
}

/**
 * Defined outside the page, so the array keeps its identity between renders. What depends on the
 * page's state, such as the actions, reaches the table through `rowActions` instead.
 */
const COLUMNS: DataTableColumn<Strategy>[] = [
  {
    id: "name",
    header: "Strategy",
    hideable: false,
    sortable: true,
    // Lower case makes the order ignore capitals, so "alpha" comes before "Beta".
    sortValue: ({ name }) => name.toLowerCase(),
    className: "whitespace-normal",
    // A strategy with an empty or missing description shows the generated summary in its place, so
    // the second line is never blank for lack of a description.
    cell: ({ name, is_default, channel, description, config }) => (
      <div className="py-1">
        <div className="flex flex-wrap items-center gap-x-2 font-medium text-ink wrap-anywhere">
          {name}
          {is_default && (
            <RepricerStatusBadge
              label="Default"
              tone="info"
              help={`New ${getChannelName(channel)} listings get this strategy.`}
            />
          )}
        </div>
        <p className="line-clamp-2 text-ink-3 text-label wrap-anywhere">
          {description || <StrategySummary config={config} />}
        </p>
      </div>
    ),
  },
  {
    id: "kind",
    header: "Kind",
    width: 220,
    priority: "medium",
    sortable: true,
    // Sorts by the stored kind, not by its label.
    sortValue: ({ kind }) => kind,
    cell: ({ kind, template_key }) => (
      <span className="flex items-center gap-2">
        {getStrategyKindLabel(kind)}
        {template_key && <RepricerStatusBadge label="Preconfigured" tone="neutral" />}
      </span>
    ),
  },
  {
    id: "listings",
    header: "Listings",
    numeric: true,
    width: 96,
    sortable: true,
    sortValue: ({ listings }) => listings,
    title: formatUsage,
    cell: ({ listings }) => formatInteger(listings),
  },
  { id: "actions", header: "Actions", actions: true, align: "end", width: 140, cell: () => <RowButtons /> },
];

export function StrategiesPage() {
  const { canWrite } = useRepricerRole();
  const [channel, setChannel] = useState<RepricerChannel>("amazon");
  // An object without an id means a strategy that isn't saved yet, either new or duplicated.
  const [editedStrategy, setEditedStrategy] = useState<InitialStrategy>();
  const [strategyToDelete, setStrategyToDelete] = useState<Strategy>();
  const strategies = useRepricerStrategies(channel);
  // The message names the channel of the strategy itself, taken from the request, so it stays
  // right if the user has switched the channel filter in the meantime.
  const makeDefault = useRepricerWrite({
    send: ({ id }: Strategy) => repricerApi.makeDefault(id),
    successMessage: (_, { name, channel }) => `“${name}” is the default for ${getChannelName(channel)}.`,
  });

  // Falsy menu entries stand for actions that don't apply. The default strategy offers neither
  // "Make default" nor "Delete…", so another one has to be made the default before it can be
  // deleted from here.
  const getRowActions = (strategy: Strategy): RowActionSet => ({
    buttons: [{ label: canWrite ? "Edit" : "View", onSelect: () => setEditedStrategy(strategy) }],
    menuLabel: `More actions for ${strategy.name}`,
    menu: canWrite
      ? [
          {
            label: "Duplicate",
            icon: Copy,
            // Clearing the id is what makes this a copy: the editor then gets the key "new"
            // instead of the key of the original. Nothing is created at this point; the copy
            // exists just in the page's state until the editor saves it.
            onSelect: () =>
              setEditedStrategy({ ...strategy, id: undefined, name: `${strategy.name} (copy)` }),
          },
          !strategy.is_default && {
            label: "Make default",
            icon: Star,
            onSelect: () => makeDefault.run(strategy),
          },
          "separator",
          !strategy.is_default && {
            label: "Delete…",
            icon: Trash2,
            destructive: true,
            // Opens the confirmation; the request is sent from the dialog.
            onSelect: () => setStrategyToDelete(strategy),
          },
        ]
      : [],
  });

  // `DEFAULT_STRATEGY_CONFIG` is called on each click, and a new strategy takes the channel that
  // is selected at that moment. The table gets an error only while there is no data, so rows
  // already loaded stay visible when a later refetch fails. The editor's `key` makes React mount a
  // fresh one when another strategy is opened, so no edits carry over from the previous strategy.
  return (
    <RepricerPageFrame
      description="Rules or the Profit optimiser for each channel: what to compete with, Buy Box behaviour, conditions and safety rails."
      primaryAction={
        canWrite && (
          <Button
            variant="primary"
            onClick={() =>
              setEditedStrategy({ name: "", description: null, channel, config: DEFAULT_STRATEGY_CONFIG() })
            }
          >
            <Plus aria-hidden="true" />
            New strategy
          </Button>
        )
      }
    >
      <RepricerRoleNote />
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <SegmentedFilter label="Channel" items={CHANNELS} value={channel} onChange={setChannel} />
        <p className="text-ink-3 text-label">
          The default strategy goes to new {getChannelName(channel)} listings.{" "}
          <SendingNote fallback="Saving a strategy reprices nothing by itself." />
        </p>
      </div>
      <DataTable
        id="repricer.strategies"
        caption={`${getChannelName(channel)} strategies`}
        noun="strategy"
        dataName="the strategies"
        columns={COLUMNS}
        rows={strategies.data ?? []}
        rowKey={({ id }) => id}
        rowLabel={({ name }) => name}
        rowActions={getRowActions}
        onRowOpen={setEditedStrategy}
        naturalOrder
        loading={strategies.isLoading}
        refetching={strategies.isRefetching}
        error={strategies.data ? null : strategies.error}
        onRetry={strategies.refetch}
        empty={{
          firstRun: (
            <EmptyState title="No strategies yet">
              The preconfigured strategies appear when you first open the repricer.
            </EmptyState>
          ),
        }}
      />
      {editedStrategy && (
        <StrategyEditor
          key={editedStrategy.id ?? "new"}
          initialStrategy={editedStrategy}
          onDone={() => setEditedStrategy(undefined)}
        />
      )}
      {strategyToDelete && (
        <DeleteStrategyDialog strategy={strategyToDelete} onClose={() => setStrategyToDelete(undefined)} />
      )}
    </RepricerPageFrame>
  );
}

/**
 * Explains the consequences that apply to this strategy before asking for confirmation. The
 * sentence about listings appears only if at least one uses it, and the one about preconfigured
 * strategies only if it has a template key; a strategy with neither gets just "This can't be
 * undone."
 */
function DeleteStrategyDialog({ strategy, onClose }: { strategy: Strategy; onClose: () => void }) {
  const remove = useRepricerWrite({
    // Takes no argument because the dialog is mounted for one strategy, whose id comes from the
    // props.
    send: () => repricerApi.deleteStrategy(strategy.id),
    successMessage: `Deleted “${strategy.name}”.`,
    errorMessage: "Not deleted",
  });
  // `onConfirm` returns the promise of `runAsync`, so the dialog can follow the outcome of the
  // request. Closing is left to `onClose`, which clears the page's state and so unmounts the
  // dialog.
  return (
    <ConfirmDialog
      title={`Delete “${strategy.name}”?`}
      description={
        <>
          {strategy.listings > 0 &&
            `${formatUsage(strategy)}: they keep their settings but have no strategy until you assign one, so they aren't repriced. `}
          {strategy.template_key && "It is a preconfigured strategy; it doesn't come back by itself. "}
          This can't be undone.
        </>
      }
      cancelLabel="Keep it"
      confirmLabel="Delete strategy"
      onConfirm={() => remove.runAsync()}
      onClose={onClose}
    />
  );
}
