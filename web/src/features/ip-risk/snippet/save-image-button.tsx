import { ImageDown } from "lucide-react";
import { useRef, useState } from "react";
import { flushSync } from "react-dom";
import { toast } from "sonner";
import type { IpRiskAssessment, IpRiskEvent } from "#core/api/records/ip-risk.ts";
import { dotted } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { chartImageFileName, saveChartAsPng } from "../image/chart-image.ts";
import { eventSummary } from "../wording/figures.ts";
import { windowLabelOf } from "../wording/labels.ts";
import { exactTime } from "../wording/times.ts";
import { buildSnippetGeometry, type SnippetGeometry } from "./geometry.ts";
import { SnippetChart } from "./snippet-chart.tsx";
import { snippetImageLegend } from "./snippet-legend.tsx";

const IMAGE_SIZE = { width: 600, height: 220 };

interface SaveImageButtonProps {
  event: IpRiskEvent;
  assessment: IpRiskAssessment;
  caption: string;
}

/**
 * Saved images all have the same size, so this draws the chart again off-screen instead of using the one in the card.
 */
export function SaveImageButton({ event, assessment, caption }: SaveImageButtonProps) {
  const copy = useRef<SVGSVGElement>(null);
  const [saving, setSaving] = useState<SnippetGeometry | null>(null);

  async function save() {
    const geometry = buildSnippetGeometry(event.snippet, event.at, IMAGE_SIZE);
    flushSync(() => setSaving(geometry));
    try {
      if (!copy.current) return;
      await saveChartAsPng(copy.current, chartImageFileName("ip-risk", assessment.asin, event.at), {
        background: "var(--panel)",
        foreground: "var(--ink)",
        muted: "var(--ink-2)",
        legend: snippetImageLegend(geometry),
        notes: caption ? [caption] : [],
        caption: {
          title: dotted(event.title, assessment.asin),
          subtitle: dotted(exactTime(event.at), eventSummary(event)),
          footer: `Keepa history, ${windowLabelOf(assessment)}. ${assessment.disclaimer}`,
        },
      });
    } catch (error) {
      toast.error((error instanceof Error && error.message) || "The chart couldn't be saved");
    } finally {
      setSaving(null);
    }
  }

  return (
    <>
      <Button size="xs" disabled={saving !== null} onClick={save}>
        <ImageDown aria-hidden="true" />
        {saving ? "Saving…" : "Save image"}
      </Button>
      {saving && (
        <div aria-hidden="true" inert className="fixed top-0 left-[-10000px]" style={{ width: saving.width }}>
          <SnippetChart ref={copy} geometry={saving} description={event.title} />
        </div>
      )}
    </>
  );
}
