/*
 * Gives a result table its row selection, lead saving and comparison. Selection and saved marks
 * are each tied to the result array they were made for, so a new result drops them without an
 * effect. Saving goes through one shared write, whether it starts from the selected rows or from
 * the button for all rows, and its success feeds back into the rows as "in leads" marks. The
 * caller must render the returned dialog as well as pass on the table props.
 */
import { Columns3, ListPlus } from "lucide-react";
import { useMemo, useState } from "react";
import { affectedBy } from "#core/api/endpoints.ts";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaLeadsSaved, KeepaRow } from "#core/api/records/keepa.ts";
import { BulkSaveToFolderButton } from "#features/sourcing/bulk-save-to-folder.tsx";
import { Button } from "#ui/controls/button.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { KeepaCompareDialog } from "../compare/keepa-compare-dialog.tsx";
import { keepaSavedEntity } from "../rows/keepa-saved.ts";

/**
 * One shared empty set keeps the same identity between renders, so the memo that depends on it
 * isn't recalculated needlessly.
 */
const NO_ASINS: ReadonlySet<string> = new Set();

/**
 * With 3 added, 2 skipped and 1 rejected, this reads "3 saved to Leads (2 already there); 1
 * couldn't be saved".
 */
const describeSavedLeads = ({ added, skipped, rejected }: KeepaLeadsSaved) =>
  [
    `${added} saved to Leads`,
    skipped > 0 ? ` (${skipped} already there)` : "",
    rejected.length > 0 ? `; ${rejected.length} couldn't be saved` : "",
  ].join("");

/**
 * Returns the reason why a comparison isn't possible, or undefined for 2 to 10 products. Both 1
 * and 11 give a message.
 */
function getCompareError(count: number): string | undefined {
  if (count < 2) return "Pick 2 to 10 products";
  return count > 10 ? "Compare up to 10 products" : undefined;
}

/** Holds a set of ASINs that belong to a result. A new result starts with an empty set. */
function useResultAsins(resultRows: readonly KeepaRow[] | undefined) {
  const [state, setState] = useState({ source: resultRows, asins: NO_ASINS });
  // Results are compared by identity, so a refetched array with equal rows also counts as new. An
  // outdated set is ignored in the very render that brings the new result.
  const getAsins = ({ source, asins }: typeof state) => (source === resultRows ? asins : NO_ASINS);
  // The update starts from the empty set if the stored one belongs to another result, and then
  // ties the outcome to the current result.
  const updateAsins = (update: (current: ReadonlySet<string>) => ReadonlySet<string>) =>
    setState((current) => ({ source: resultRows, asins: update(getAsins(current)) }));
  return [getAsins(state), updateAsins] as const;
}

/**
 * Lets the user select rows of a result, save them as leads with a tag, and compare them. Pass `tableProps` to
 * `KeepaRowsTable`. A new result clears the selection and the "In leads" marks.
 */
export function useKeepaResultActions(tag: string, resultRows: readonly KeepaRow[] | undefined) {
  const [selectedAsins, updateSelectedAsins] = useResultAsins(resultRows);
  const [savedAsins, updateSavedAsins] = useResultAsins(resultRows);
  // Null means that the dialog is closed. The list is taken when Compare is pressed, so later
  // selection changes don't alter an open comparison.
  const [comparedAsins, setComparedAsins] = useState<string[] | null>(null);

  // Just the newly saved rows are copied; the others keep their identity, and the result itself
  // isn't changed.
  const rows = useMemo(
    () => (resultRows ?? []).map((row) => (savedAsins.has(row.asin) ? { ...row, in_leads: true } : row)),
    [resultRows, savedAsins],
  );

  const saveKeepaLeads = useWrite({
    send: (selectedRows: KeepaRow[]) => keepaApi.saveLeads(selectedRows, tag),
    invalidates: affectedBy.lead,
    successMessage: describeSavedLeads,
    errorMessage: keepaErrorText,
    onSuccess({ rejected }, selectedRows) {
      // Leads that were already there are marked too, since everything that wasn't rejected is now
      // in Leads.
      const newAsins = selectedRows
        .map(({ asin }) => asin)
        .filter((asin) => !rejected.some((it) => it.asin === asin));
      // Adding to the current set keeps the marks from earlier saves of the same result.
      updateSavedAsins((current) => new Set([...current, ...newAsins]));
    },
  });

  function renderBulkActions(selectedRows: KeepaRow[]) {
    // The reason both disables the button and explains why in its tooltip.
    const reason = getCompareError(selectedRows.length);
    return (
      <>
        <SaveLeadsButton
          label="Save to Leads"
          pending={saveKeepaLeads.pending}
          disabled={selectedRows.length === 0}
          onClick={() => saveKeepaLeads.run(selectedRows)}
        />
        <Button
          size="sm"
          disabled={reason !== undefined}
          title={reason}
          onClick={() => setComparedAsins(selectedRows.map(({ asin }) => asin))}
        >
          <Columns3 aria-hidden="true" />
          Compare
        </Button>
        <BulkSaveToFolderButton
          items={selectedRows.map(({ asin, title }) => keepaSavedEntity(asin, title))}
          noun="product"
          variant="quiet"
        />
      </>
    );
  }

  return {
    tableProps: {
      rows,
      selected: selectedAsins,
      // The table reports the complete new selection, so it replaces the old set instead of being
      // merged.
      onSelectionChange: (asins: ReadonlySet<string>) => updateSelectedAsins(() => asins),
      bulkActions: renderBulkActions,
    },
    /** Saves all rows, including those that the IP risk filter hides. */
    renderSaveAllButton: (label: string, isDisabled: boolean) => (
      <SaveLeadsButton
        label={label}
        pending={saveKeepaLeads.pending}
        disabled={isDisabled || rows.length === 0}
        onClick={() => saveKeepaLeads.run(rows)}
      />
    ),
    dialog: comparedAsins && (
      <KeepaCompareDialog asins={comparedAsins} onClose={() => setComparedAsins(null)} />
    ),
  };
}

interface SaveLeadsButtonProps {
  label: string;
  pending: boolean;
  disabled: boolean;
  onClick: () => void;
}

/**
 * Both save buttons receive the same pending flag, so while one save runs, neither can start
 * another.
 */
const SaveLeadsButton = ({ label, pending, disabled, onClick }: SaveLeadsButtonProps) => (
  <Button size="sm" disabled={disabled || pending} loading={pending} onClick={onClick}>
    <ListPlus aria-hidden="true" />
    {label}
  </Button>
);
