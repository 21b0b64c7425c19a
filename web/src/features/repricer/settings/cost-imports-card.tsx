/*
 * Lets a user choose a CSV, map its columns, preview the outcome and import it, and lists recent
 * imports below. Choosing a file or changing a column goes through previewFile, which stores the
 * choice and requests a preview of it. The import then sends the input of the loaded preview, not
 * the current form state, and is possible only while the two agree. A completed import clears the
 * choice and the preview so that the next file starts afresh.
 */
import { Upload } from "lucide-react";
import { useState } from "react";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { CostImportSource } from "#core/api/records/repricer.ts";
import { SettingsSection } from "#features/settings/settings-section.tsx";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { showOutcomeToast } from "#ui/status/failure-toasts.ts";
import { RepricerStatusBadge } from "../parts/badges.tsx";
import { SelectControl } from "../parts/controls.tsx";
import { RepricerErrorAlert, RepricerRoleNote } from "../parts/notices.tsx";
import { useCostImports } from "../parts/queries.ts";
import { readChosenFile } from "../parts/read-chosen-file.ts";
import { useRepricerPreview, useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { findEntry } from "../parts/vocabulary.ts";
import { COST_IMPORT_FIELDS, describeImportResult, readCsvHeader } from "./cost-import.ts";
import { ImportPreview } from "./import-preview.tsx";

/**
 * 10,485,760 bytes, handed to the file drop as its limit.
 */
const MAX_BYTES = 10 * 1024 * 1024;
const MAX_RECENT_IMPORTS = 8;

/**
 * Treated as immutable: a column change builds a new object with a new mapping, and the preview
 * check relies on that.
 */
interface ChosenFile {
  file: File;
  /**
   * Names read from the file's first line in the browser; they only fill the column choices. If
   * there are none, the mapping and the preview stay hidden.
   */
  header: string[];
  /** The columns that the user assigned, without those that were recognized automatically. */
  mapping: Record<string, string>;
}

/**
 * Anyone who sees the card can preview, but the import button needs write access.
 */
export function CostImportsCard({ sources }: { sources: CostImportSource[] }) {
  const { canWrite } = useRepricerRole();
  // Starts with the first source offered, or "generic" when the list is empty.
  const [source, setSource] = useState(sources[0]?.source ?? "generic");
  const [chosenFile, setChosenFile] = useState<ChosenFile>();
  // Serves as the key of the file drop. Raising it after an import remounts that control, which
  // discards whatever it still held about the last file.
  const [importCount, setImportCount] = useState(0);
  const preview = useRepricerPreview(repricerApi.previewImport, "Couldn't read the file");
  const importCosts = useRepricerWrite({
    send: repricerApi.importCosts,
    // Runs for any result the server returns, including one whose status is "failed", hence the
    // choice of toast: succeeded is a success, failed an error, and any other status a warning.
    // The form is reset in each of these cases, whereas a request that fails shows its error in
    // the alert.
    onSuccess(result) {
      const toastType =
        findEntry({ succeeded: "success", failed: "error" } as const, result.status) ?? "warning";
      showOutcomeToast("cost-import", toastType, describeImportResult(result));
      setChosenFile(undefined);
      setImportCount((count) => count + 1);
      preview.clear();
    },
    errorMessage: "Import failed",
  });

  // The single path to a new preview. The same file and mapping objects go into the state and the
  // request, so they can later be compared by reference.
  function previewFile(next: ChosenFile) {
    setChosenFile(next);
    preview.load({ source, file: next.file, mapping: next.mapping });
  }
  // Compares by reference: after a column change chosenFile holds a new mapping while the latest
  // input still has the old one, so the result is false until the new preview arrives. With
  // neither a file nor a preview it is true, but then no button is rendered.
  const { latest } = preview;
  // The old preview stays visible while the next one loads, but it can't be imported.
  const isPreviewCurrent =
    latest?.input.file === chosenFile?.file && latest?.input.mapping === chosenFile?.mapping;

  return (
    <SettingsSection
      title="Cost imports"
      description="Buy costs and min/max from InventoryLab, ScanPower, RestockPro, Boxem, Sellerboard or any CSV."
      bodyClassName="grid gap-4 text-copy"
    >
      <p className="text-ink-3 text-label">
        Used for repricing only; your inventory cost lots aren't changed.
      </p>
      <RepricerRoleNote>You can preview a file; an admin or owner imports it.</RepricerRoleNote>
      <SelectControl
        label="Source"
        options={sources.map(({ source, label }) => ({ value: source, label }))}
        value={source}
        onChange={(next) => {
          // The currency check compares file and mapping but not the source, so the preview made
          // for the former source is cleared here; that also removes the import button.
          setSource(next);
          preview.clear();
        }}
        className="max-w-64"
      />
      <FileDrop
        key={importCount}
        label="Drop the export (CSV) here or browse"
        accept=".csv,text/csv"
        maxBytes={MAX_BYTES}
        onFile={(file) =>
          readChosenFile(file, (text) => previewFile({ file, header: readCsvHeader(text), mapping: {} }))
        }
      />
      {chosenFile && chosenFile.header.length > 0 && (
        <>
          <ColumnMapping
            chosenFile={chosenFile}
            recognisedColumns={latest?.data.columns}
            onChange={(mapping) => previewFile({ ...chosenFile, mapping })}
          />
          {latest && <ImportPreview preview={latest.data} />}
          {latest && canWrite && (
            <Button
              variant="primary"
              loading={importCosts.pending}
              disabled={
                !isPreviewCurrent ||
                !latest.data.rows ||
                latest.data.status === "failed" ||
                importCosts.pending
              }
              onClick={() => importCosts.run(latest.input)}
              className="justify-self-start"
            >
              <Upload aria-hidden="true" />
              Import {formatInteger(latest.data.rows)} rows
            </Button>
          )}
        </>
      )}
      <RepricerErrorAlert error={importCosts.error ?? preview.error} />
      <RecentImports />
    </SettingsSection>
  );
}

interface ColumnMappingProps {
  chosenFile: ChosenFile;
  /**
   * Field keys to column names as the latest preview reports them; missing until a first preview
   * has loaded.
   */
  recognisedColumns?: ChosenFile["mapping"];
  onChange: (mapping: ChosenFile["mapping"]) => void;
}

/**
 * Shows one select per importable field. A user's choice wins over the recognized column, and with
 * neither the field reads "Not in the file".
 */
function ColumnMapping({ chosenFile: { header, mapping }, recognisedColumns, onChange }: ColumnMappingProps) {
  // A header may repeat a name, and a Set keeps one option for each, since the name is also the
  // option's value.
  const options = [
    { value: "", label: "Not in the file" },
    ...[...new Set(header)].map((value) => ({ value, label: value })),
  ];
  return (
    <div>
      <PanelSubhead>Column mapping</PanelSubhead>
      <p className="text-ink-3 text-label">
        Recognised columns are filled in; choose any your file names differently.
      </p>
      <div className="mt-3 grid grid-cols-2 items-end gap-3 @4xl/main:grid-cols-4">
        {COST_IMPORT_FIELDS.map(({ key, label }) => {
          // Taking the field's own key out first lets the empty choice delete it instead of
          // storing "". The recognized column, if there is one, then shows again. With buy_cost
          // already on "Paid", choosing "Paid" for additional_costs yields both entries: one
          // column may serve several fields.
          const { [key]: chosenColumn, ...otherColumns } = mapping;
          return (
            <SelectControl
              key={key}
              label={label}
              options={options}
              value={chosenColumn ?? recognisedColumns?.[key] ?? ""}
              onChange={(column) => onChange(column ? { ...otherColumns, [key]: column } : otherColumns)}
            />
          );
        })}
      </div>
    </div>
  );
}

/**
 * A status that isn't listed gets the warning tone, matching the toast after an import.
 */
const TONES = { succeeded: "positive", failed: "negative" } as const;

/**
 * Renders nothing while the list is loading or empty, so the heading never stands alone. The first
 * 8 entries are shown in the order received.
 */
function RecentImports() {
  const imports = useCostImports().data;
  if (!imports?.length) return null;
  return (
    <div>
      <PanelSubhead>Recent imports</PanelSubhead>
      <ul>
        {imports.slice(0, MAX_RECENT_IMPORTS).map((it) => (
          <li key={it.id} className="flex flex-wrap items-center gap-x-3 border-rule border-t py-2">
            <RepricerStatusBadge label={it.status} tone={findEntry(TONES, it.status) ?? "warning"} />
            <span className="font-medium">{it.kind}</span>
            <span className="min-w-0 flex-1 truncate text-ink-2">{it.filename}</span>
            <span className="text-ink-3 text-label">
              {formatInteger(it.rows)} rows · {formatInteger(it.updated)} updated ·{" "}
              {formatInteger(it.created)} new · <Age timestamp={it.created_at} />
            </span>
          </li>
        ))}
      </ul>
    </div>
  );
}
