/*
 * Renders a button that exports an event's chart as a PNG. Clicking it builds a geometry at a
 * fixed size and puts it in state, which mounts a hidden copy of the chart; the ref to that copy's
 * SVG then goes to the exporter with the legend, caption and footer. The same state disables the
 * button and switches its label, so clearing it both unmounts the copy and makes the button usable
 * again.
 */
import { ImageDown } from "lucide-react";
import { useRef, useState } from "react";
import { flushSync } from "react-dom";
import { toast } from "sonner";
import type { IpRiskAssessment, IpRiskEvent } from "#core/api/records/ip-risk.ts";
import { joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { chartImageFileName, saveChartAsPng } from "../image/chart-image.ts";
import { eventSummary } from "../wording/figures.ts";
import { getWindowLabel } from "../wording/labels.ts";
import { formatExactTime } from "../wording/times.ts";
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
  const chartRef = useRef<SVGSVGElement>(null);
  const [imageGeometry, setImageGeometry] = useState<SnippetGeometry | null>(null);

  async function save() {
    // The local geometry is kept for the legend below, because `imageGeometry` in this closure
    // still holds the value from the render that created it.
    const geometry = buildSnippetGeometry(event.snippet, event.at, IMAGE_SIZE);
    // React normally defers the render until after this handler yields. Flushing it here mounts
    // the hidden chart and fills `chartRef` before the next statements read it.
    flushSync(() => setImageGeometry(geometry));
    try {
      // The ref stays null when the geometry is empty, since the chart then renders a paragraph
      // instead of an SVG. Returning still runs the `finally` block.
      if (!chartRef.current) return;
      await saveChartAsPng(chartRef.current, chartImageFileName("ip-risk", assessment.asin, event.at), {
        background: "var(--panel)",
        foreground: "var(--ink)",
        muted: "var(--ink-2)",
        legend: snippetImageLegend(geometry),
        notes: caption ? [caption] : [],
        caption: {
          title: joinWithDots(event.title, assessment.asin),
          subtitle: joinWithDots(formatExactTime(event.at), eventSummary(event)),
          footer: `Keepa history, ${getWindowLabel(assessment)}. ${assessment.disclaimer}`,
        },
      });
    } catch (error) {
      toast.error((error instanceof Error && error.message) || "The chart couldn't be saved");
    } finally {
      setImageGeometry(null);
    }
  }

  return (
    <>
      <Button size="xs" disabled={imageGeometry !== null} onClick={save}>
        <ImageDown aria-hidden="true" />
        {imageGeometry ? "Saving…" : "Save image"}
      </Button>
      {imageGeometry && (
        <div
          aria-hidden="true"
          inert
          className="fixed top-0 left-[-10000px]"
          style={{ width: imageGeometry.width }}
        >
          <SnippetChart ref={chartRef} geometry={imageGeometry} description={event.title} />
        </div>
      )}
    </>
  );
}
