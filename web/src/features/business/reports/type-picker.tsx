/*
 * Shows the report types as one radio group under several headings and tells the parent when
 * another type is picked. It keeps no selection of its own, so the marked item changes only when
 * the parent passes a new value. REPORT_GROUPS decides the grouping and order, and
 * REPORT_CATALOGUE supplies the texts.
 */
import { RadioGroup } from "radix-ui";
import { useId } from "react";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { Eyebrow } from "#ui/page/surface.tsx";
import { isReportType, type ReportType } from "../report-definition.ts";
import { REPORT_CATALOGUE, REPORT_GROUPS } from "./report-catalogue.ts";

export function ReportTypePicker({
  value,
  onChange,
}: {
  value: ReportType;
  /**
   * The radio group reports a plain string, so isReportType narrows it first, and this is not
   * called for a string that fails the check.
   */
  onChange: (type: ReportType) => void;
}) {
  // The hidden heading with this id names both the navigation landmark and the radio group.
  const id = useId();
  return (
    <StickyColumn className="@max-5xl/main:static">
      <nav aria-labelledby={id}>
        <h2 id={id} className="sr-only">
          Report type
        </h2>
        <RadioGroup.Root
          aria-labelledby={id}
          value={value}
          onValueChange={(type) => isReportType(type) && onChange(type)}
          className="grid gap-5 @max-5xl/main:gap-3"
        >
          {REPORT_GROUPS.map(({ title, note, types }) => (
            <div key={title} className="grid gap-0.5 @max-5xl/main:grid-cols-3">
              <div className="col-span-full mb-1 px-2.5 @max-5xl/main:mb-0">
                <Eyebrow>{title}</Eyebrow>
                <p className="text-ink-3 text-meta">{note}</p>
              </div>
              {types.map((type) => (
                <RadioGroup.Item
                  key={type}
                  value={type}
                  className="group/type grid content-start rounded-ctl px-2.5 py-1.5 text-left transition-colors hover:bg-hover aria-checked:bg-row-on"
                >
                  <span className="block font-medium text-copy group-aria-checked/type:text-accent-text">
                    {REPORT_CATALOGUE[type].label}
                  </span>{" "}
                  <span className="block text-ink-2 text-meta">{REPORT_CATALOGUE[type].description}</span>
                </RadioGroup.Item>
              ))}
            </div>
          ))}
        </RadioGroup.Root>
      </nav>
    </StickyColumn>
  );
}
