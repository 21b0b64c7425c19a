/*
 * Draws the filter controls and the two CSV buttons of the audit log. It keeps no filter state of
 * its own: the values come from `filters.values`, and changes go back through `filters.set` and
 * `filters.clear`. The first CSV button saves the rows already loaded, while the second runs an
 * export of everything that matches.
 */
import { Download, X } from "lucide-react";
import { useId } from "react";
import { Button } from "#ui/controls/button.tsx";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { DateRangeFilter } from "#ui/filter/date-range-filter.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { auditCategories } from "../audit-log.ts";
import type { AuditLog } from "./use-audit-log.ts";

/**
 * A category option keeps its trailing dot in the value, and `slice(0, -1)` drops it only for the
 * text: `lead.` reads "lead.* (all lead events)". Categories can be chosen even while `actions` is
 * empty, because `auditCategories` adds fixed ones. `toSorted` returns a copy, so the shared
 * `actions` array keeps its order.
 */
export function AuditFilterForm({ log }: { log: AuditLog }) {
  // `csvExport.pending` disables the export button while an export runs, so further clicks don't
  // start another.
  const { filters, actions, csvExport } = log;
  const id = useId();
  return (
    <search aria-label="Filter audit log" className="flex flex-wrap items-end justify-between gap-2">
      <div className="flex flex-wrap items-end gap-2">
        <FormField label="Action" htmlFor={id} className="w-56">
          <NativeSelect
            id={id}
            className="h-8"
            value={filters.values.action}
            onChange={({ target }) => filters.set({ action: target.value })}
          >
            <option value="">All actions</option>
            <optgroup label="Categories">
              {auditCategories(actions).map((category) => (
                <option key={category} value={category}>
                  {category}* (all {category.slice(0, -1)} events)
                </option>
              ))}
            </optgroup>
            {actions.length > 0 && (
              <optgroup label="Specific actions">
                {actions.toSorted().map((action) => (
                  <option key={action}>{action}</option>
                ))}
              </optgroup>
            )}
          </NativeSelect>
        </FormField>
        <FormField label={<span aria-hidden="true">Dates</span>}>
          <DateRangeFilter label="Dates" size="md" value={filters.values} onChange={filters.set} />
        </FormField>
        {log.isFiltered && (
          <Button type="button" variant="ghost" onClick={filters.clear}>
            <X aria-hidden="true" />
            Clear filters
          </Button>
        )}
      </div>
      <div className="flex flex-wrap gap-2">
        <Button type="button" disabled={log.events.length === 0} onClick={log.downloadPage}>
          <Download aria-hidden="true" />
          Download CSV (this page)
        </Button>
        <Button
          type="button"
          disabled={log.total === 0 || csvExport.pending}
          loading={csvExport.pending}
          onClick={() => csvExport.run()}
        >
          <Download aria-hidden="true" />
          Download all matching (CSV)
        </Button>
      </div>
    </search>
  );
}
