import { Columns3, ListPlus } from "lucide-react";
import { useMemo, useState } from "react";
import { after } from "#core/api/endpoints.ts";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaLeadsSaved, KeepaRow } from "#core/api/records/keepa.ts";
import { BulkSaveToFolderButton } from "#features/sourcing/bulk-save-to-folder.tsx";
import { Button } from "#ui/controls/button.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { KeepaCompareDialog } from "../compare/keepa-compare-dialog.tsx";
import { keepaSavedEntity } from "../rows/keepa-saved.ts";

const NONE: ReadonlySet<string> = new Set();

const savedText = ({ added, skipped, rejected }: KeepaLeadsSaved) =>
  [
    `${added} saved to Leads`,
    skipped > 0 ? ` (${skipped} already there)` : "",
    rejected.length > 0 ? `; ${rejected.length} couldn't be saved` : "",
  ].join("");

const whyNotCompared = (count: number) =>
  count < 2 ? "Pick 2 to 10 products" : count > 10 ? "Compare up to 10 products" : undefined;

/**
 * Lets the user select rows of a result, save them as leads with the tag `tag`, and compare them. Pass `table` to
 * `KeepaRowsTable`. A new result clears the selection and the "In leads" marks.
 */
export function useKeepaResultActions(tag: string, answered: readonly KeepaRow[] | undefined) {
  const [picked, setPicked] = useState({ of: answered, asins: NONE });
  const [saved, setSaved] = useState({ of: answered, asins: NONE });
  const [compared, setCompared] = useState<string[] | null>(null);

  const rows = useMemo(
    () =>
      (answered ?? []).map((row) =>
        saved.of === answered && saved.asins.has(row.asin) ? { ...row, in_leads: true } : row,
      ),
    [answered, saved],
  );

  const saveKeepaLeads = useWrite({
    send: (chosen: KeepaRow[]) => keepaApi.saveLeads(chosen, tag),
    refreshes: after.lead,
    says: savedText,
    fails: keepaErrorText,
    onSuccess({ rejected }, chosen) {
      const leads = chosen.map(({ asin }) => asin).filter((asin) => !rejected.some((it) => it.asin === asin));
      setSaved(({ of, asins }) => ({
        of: answered,
        asins: new Set([...(of === answered ? asins : []), ...leads]),
      }));
    },
  });

  const saveButton = (chosen: KeepaRow[], label: string, isOff = false) => (
    <Button
      size="sm"
      disabled={isOff || chosen.length === 0 || saveKeepaLeads.pending}
      loading={saveKeepaLeads.pending}
      onClick={() => saveKeepaLeads.run(chosen)}
    >
      <ListPlus aria-hidden="true" />
      {label}
    </Button>
  );

  function bulkActions(chosen: KeepaRow[]) {
    const reason = whyNotCompared(chosen.length);
    return (
      <>
        {saveButton(chosen, "Save to Leads")}
        <Button
          size="sm"
          disabled={reason !== undefined}
          title={reason}
          onClick={() => setCompared(chosen.map(({ asin }) => asin))}
        >
          <Columns3 aria-hidden="true" />
          Compare
        </Button>
        <BulkSaveToFolderButton
          items={chosen.map(({ asin, title }) => keepaSavedEntity(asin, title))}
          noun="product"
          variant="quiet"
        />
      </>
    );
  }

  return {
    table: {
      rows,
      selected: picked.of === answered ? picked.asins : NONE,
      onSelectionChange: (asins: ReadonlySet<string>) => setPicked({ of: answered, asins }),
      bulkActions,
    },
    /** Saves all rows, including those that the IP risk filter hides. */
    saveAllButton: (label: string, isOff: boolean) => saveButton(rows, label, isOff),
    dialog: compared && <KeepaCompareDialog asins={compared} onClose={() => setCompared(null)} />,
  };
}
