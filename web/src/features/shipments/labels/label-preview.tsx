import type { LabelSettings } from "#core/api/records/shipments.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Callout } from "#ui/status/callout.tsx";
import { findLabelStock } from "../label-stocks.ts";
import { type FnskuLabel, fnskuLabelsDocument, labelOptionsOf } from "./label-documents.ts";
import { buildLabels } from "./print.ts";

interface LabelPreviewProps {
  title: string;
  label: FnskuLabel;
  settings: LabelSettings | undefined;
  className: string;
}

/** The very document that would be printed, but for the nudge. */
export function LabelPreview({ title, label, settings, className }: LabelPreviewProps) {
  const options = { ...labelOptionsOf(settings), offsetXmm: 0, offsetYmm: 0 };
  const built = buildLabels(() => fnskuLabelsDocument([label], findLabelStock(settings?.format), options));
  if ("problem" in built) return <Callout variant="down">{built.problem}</Callout>;
  return (
    <iframe
      // Another document in the same frame would be an entry in the window's history.
      key={built.html}
      title={title}
      sandbox=""
      srcDoc={built.html}
      tabIndex={-1}
      className={mergeClasses("rounded-card ring ring-line", className)}
    />
  );
}
