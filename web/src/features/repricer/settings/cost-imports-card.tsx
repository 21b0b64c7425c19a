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
import { tellOutcome } from "#ui/status/failure-toasts.ts";
import { RepricerStatusBadge } from "../parts/badges.tsx";
import { SelectControl } from "../parts/controls.tsx";
import { RepricerErrorAlert, RepricerRoleNote } from "../parts/notices.tsx";
import { useCostImports } from "../parts/queries.ts";
import { readChosenFile } from "../parts/read-chosen-file.ts";
import { useRepricerPreview, useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { entryOf } from "../parts/vocabulary.ts";
import { COST_IMPORT_FIELDS, importOutcomeText, readCsvHeader } from "./cost-import.ts";
import { ImportPreview } from "./import-preview.tsx";

const MOST_BYTES = 10 * 1024 * 1024;
const MOST_RECENT = 8;

interface Chosen {
  file: File;
  header: string[];
  /** The columns that the user assigned, without those that were recognized automatically. */
  mapping: Record<string, string>;
}

export function CostImportsCard({ sources }: { sources: CostImportSource[] }) {
  const { canWrite } = useRepricerRole();
  const [source, setSource] = useState(sources[0]?.source ?? "generic");
  const [chosen, setChosen] = useState<Chosen>();
  const [imports, setImports] = useState(0);
  const preview = useRepricerPreview(repricerApi.previewImport, "Couldn't read the file");
  const importCosts = useRepricerWrite({
    send: repricerApi.importCosts,
    onSuccess(result) {
      const kind = entryOf({ succeeded: "success", failed: "error" } as const, result.status) ?? "warning";
      tellOutcome("cost-import", kind, importOutcomeText(result));
      setChosen(undefined);
      setImports((count) => count + 1);
      preview.drop();
    },
    fails: "Import failed",
  });

  function choose(next: Chosen) {
    setChosen(next);
    preview.ask({ source, file: next.file, mapping: next.mapping });
  }
  const { shown } = preview;
  // The old preview stays visible while the next one loads, but it can't be imported.
  const isCurrent = shown?.input.file === chosen?.file && shown?.input.mapping === chosen?.mapping;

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
          setSource(next);
          preview.drop();
        }}
        className="max-w-64"
      />
      <FileDrop
        key={imports}
        label="Drop the export (CSV) here or browse"
        accept=".csv,text/csv"
        maxBytes={MOST_BYTES}
        onFile={(file) =>
          readChosenFile(file, (text) => choose({ file, header: readCsvHeader(text), mapping: {} }))
        }
      />
      {chosen && chosen.header.length > 0 && (
        <>
          <ColumnMapping
            chosen={chosen}
            recognised={shown?.answer.columns}
            onChange={(mapping) => choose({ ...chosen, mapping })}
          />
          {shown && <ImportPreview preview={shown.answer} />}
          {shown && canWrite && (
            <Button
              variant="primary"
              loading={importCosts.pending}
              disabled={
                !isCurrent || !shown.answer.rows || shown.answer.status === "failed" || importCosts.pending
              }
              onClick={() => importCosts.run(shown.input)}
              className="justify-self-start"
            >
              <Upload aria-hidden="true" />
              Import {formatInteger(shown.answer.rows)} rows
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
  chosen: Chosen;
  recognised?: Chosen["mapping"];
  onChange: (mapping: Chosen["mapping"]) => void;
}

function ColumnMapping({ chosen: { header, mapping }, recognised, onChange }: ColumnMappingProps) {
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
          const { [key]: own, ...others } = mapping;
          return (
            <SelectControl
              key={key}
              label={label}
              options={options}
              value={own ?? recognised?.[key] ?? ""}
              onChange={(column) => onChange(column ? { ...others, [key]: column } : others)}
            />
          );
        })}
      </div>
    </div>
  );
}

const TONES = { succeeded: "positive", failed: "negative" } as const;

function RecentImports() {
  const recent = useCostImports().data;
  if (!recent?.length) return null;
  return (
    <div>
      <PanelSubhead>Recent imports</PanelSubhead>
      <ul>
        {recent.slice(0, MOST_RECENT).map((it) => (
          <li key={it.id} className="flex flex-wrap items-center gap-x-3 border-rule border-t py-2">
            <RepricerStatusBadge label={it.status} tone={entryOf(TONES, it.status) ?? "warning"} />
            <span className="font-medium">{it.kind}</span>
            <span className="min-w-0 flex-1 truncate text-ink-2">{it.filename}</span>
            <span className="text-ink-3 text-label">
              {formatInteger(it.rows)} rows · {formatInteger(it.updated)} updated ·{" "}
              {formatInteger(it.created)} new · <Age at={it.created_at} />
            </span>
          </li>
        ))}
      </ul>
    </div>
  );
}
