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

const NO_ASINS: ReadonlySet<string> = new Set();

const describeSavedLeads = ({ added, skipped, rejected }: KeepaLeadsSaved) =>
  [
    `${added} saved to Leads`,
    skipped > 0 ? ` (${skipped} already there)` : "",
    rejected.length > 0 ? `; ${rejected.length} couldn't be saved` : "",
  ].join("");

const getCompareError = (count: number) =>
  count < 2 ? "Pick 2 to 10 products" : count > 10 ? "Compare up to 10 products" : undefined;

/**
 * Lets the user select rows of a result, save them as leads with a tag, and compare them. Pass `tableProps` to
 * `KeepaRowsTable`. A new result clears the selection and the "In leads" marks.
 */
export function useKeepaResultActions(tag: string, resultRows: readonly KeepaRow[] | undefined) {
  const [selection, setSelection] = useState({ source: resultRows, asins: NO_ASINS });
  const [saved, setSaved] = useState({ source: resultRows, asins: NO_ASINS });
  const [comparedAsins, setComparedAsins] = useState<string[] | null>(null);

  const rows = useMemo(
    () =>
      (resultRows ?? []).map((row) =>
        saved.source === resultRows && saved.asins.has(row.asin) ? { ...row, in_leads: true } : row,
      ),
    [resultRows, saved],
  );

  const saveKeepaLeads = useWrite({
    send: (selectedRows: KeepaRow[]) => keepaApi.saveLeads(selectedRows, tag),
    invalidates: affectedBy.lead,
    successMessage: describeSavedLeads,
    errorMessage: keepaErrorText,
    onSuccess({ rejected }, selectedRows) {
      const savedAsins = selectedRows
        .map(({ asin }) => asin)
        .filter((asin) => !rejected.some((it) => it.asin === asin));
      setSaved(({ source, asins }) => ({
        source: resultRows,
        asins: new Set([...(source === resultRows ? asins : []), ...savedAsins]),
      }));
    },
  });

  const renderSaveButton = (selectedRows: KeepaRow[], label: string, isDisabled = false) => (
    <Button
      size="sm"
      disabled={isDisabled || selectedRows.length === 0 || saveKeepaLeads.pending}
      loading={saveKeepaLeads.pending}
      onClick={() => saveKeepaLeads.run(selectedRows)}
    >
      <ListPlus aria-hidden="true" />
      {label}
    </Button>
  );

  function renderBulkActions(selectedRows: KeepaRow[]) {
    const reason = getCompareError(selectedRows.length);
    return (
      <>
        {renderSaveButton(selectedRows, "Save to Leads")}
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
      selected: selection.source === resultRows ? selection.asins : NO_ASINS,
      onSelectionChange: (asins: ReadonlySet<string>) => setSelection({ source: resultRows, asins }),
      bulkActions: renderBulkActions,
    },
    /** Saves all rows, including those that the IP risk filter hides. */
    renderSaveAllButton: (label: string, isDisabled: boolean) => renderSaveButton(rows, label, isDisabled),
    dialog: comparedAsins && (
      <KeepaCompareDialog asins={comparedAsins} onClose={() => setComparedAsins(null)} />
    ),
  };
}
