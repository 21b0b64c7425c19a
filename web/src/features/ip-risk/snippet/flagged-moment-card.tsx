/*
 * Shows one flagged event as a card with its title, time, small chart, figures and other
 * explanations. The measured width of the chart's container determines the geometry, and the
 * geometry in turn determines the chart, the legend and the caption. The caption is also handed to
 * the button that saves an image, so both use the same text.
 */
import { Crosshair } from "lucide-react";
import { memo, useId, useMemo } from "react";
import type { IpRiskAssessment, IpRiskEvent } from "#core/api/records/ip-risk.ts";
import { Button } from "#ui/controls/button.tsx";
import { useTimeBasedValue } from "#ui/hooks/use-age.ts";
import { useElementWidth } from "#ui/hooks/use-element-width.ts";
import { Eyebrow } from "#ui/page/surface.tsx";
import { InlineFigures, Likelihood, StrengthMeter } from "../card/marks.tsx";
import { eventFigures } from "../wording/figures.ts";
import { eventAlternatives, IP_RISK_EVENT_TITLES } from "../wording/labels.ts";
import { ipRiskTimeTexts } from "../wording/times.ts";
import { buildSnippetGeometry } from "./geometry.ts";
import { SaveImageButton } from "./save-image-button.tsx";
import { SnippetChart } from "./snippet-chart.tsx";
import { SnippetLegend } from "./snippet-legend.tsx";
import { snippetCaption, snippetDescription } from "./texts.ts";

/**
 * Below this width the geometry stops shrinking. The plot is then still 192 wide, because
 * `buildSnippetGeometry` takes 48 for the sides.
 */
const MIN_WIDTH = 240;

interface FlaggedMomentCardProps {
  event: IpRiskEvent;
  assessment: IpRiskAssessment;
  /**
   * Without this callback, the card has no "Show on chart" button.
   */
  onShow?: (event: IpRiskEvent) => void;
}

/**
 * `memo` compares props by identity, so it only saves work if the parent passes the same `event`,
 * `assessment` and `onShow` objects again.
 */
export const FlaggedMomentCard = memo(function FlaggedMomentCard({
  event,
  assessment,
  onShow,
}: FlaggedMomentCardProps) {
  // Connects the article to its heading. A generated id stays unique when several cards are on the
  // page.
  const titleId = useId();
  const [chartRef, measuredWidth] = useElementWidth(360);
  const width = Math.max(MIN_WIDTH, measuredWidth);
  // Recalculated when the event object or the width changes. An event that was modified in place
  // would keep its old chart.
  const geometry = useMemo(() => buildSnippetGeometry(event.snippet, event.at, { width }), [event, width]);
  // A chart without lines and strips has nothing to describe. The empty text also removes the
  // paragraph below.
  const caption = geometry.isEmpty ? "" : snippetCaption(event, geometry);
  const { exact } = ipRiskTimeTexts(event.at);
  // The relative time changes while the card is open, unlike the exact one, so it goes through a
  // hook. An empty text leaves out the separator too.
  const age = useTimeBasedValue(() => ipRiskTimeTexts(event.at).relative);
  const alternatives = eventAlternatives(assessment, event);

  return (
    <article
      aria-labelledby={titleId}
      className="flex flex-col gap-2.5 rounded-card bg-panel p-3 text-label inset-ring inset-ring-edge"
    >
      <div>
        <div className="mb-1 flex items-center justify-between gap-2">
          <Eyebrow>{IP_RISK_EVENT_TITLES[event.type]}</Eyebrow>
          <StrengthMeter strength={event.strength} className="w-auto" />
        </div>
        <h4 id={titleId} className="font-semibold text-copy">
          {event.title}
        </h4>
        <p className="text-ink-3">
          <time dateTime={event.at}>{exact}</time>
          {age && ` · ${age}`}
        </p>
      </div>
      <div ref={chartRef} className="grid gap-2">
        <SnippetChart geometry={geometry} description={snippetDescription(event, exact)} />
        {!geometry.isEmpty && <SnippetLegend entries={geometry.legend} />}
        {caption && <p className="text-ink-3">{caption}</p>}
      </div>
      <InlineFigures figures={eventFigures(event)} />
      <p className="text-ink-2">{event.detail}</p>
      {alternatives.length > 0 && (
        <div>
          <h5 className="mb-0.5 font-medium">Other explanations</h5>
          <ul>
            {alternatives.map(({ key, title, detail, assessment: likelihood }) => (
              <li key={key} title={detail} className="flex justify-between gap-2 text-ink-2">
                {title}
                <Likelihood
                  value={likelihood}
                  className="shrink-0 font-normal data-[tone=neutral]:text-ink-2"
                />
              </li>
            ))}
          </ul>
        </div>
      )}
      <div className="mt-auto flex flex-wrap gap-1 pt-1">
        <SaveImageButton event={event} assessment={assessment} caption={caption} />
        {onShow && (
          <Button size="xs" variant="plain" onClick={() => onShow(event)}>
            <Crosshair aria-hidden="true" />
            Show on chart
          </Button>
        )}
      </div>
    </article>
  );
});
