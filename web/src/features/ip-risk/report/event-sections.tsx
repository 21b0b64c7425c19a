/*
 * Renders an assessment's events and indicators as sections of the report. Events appear as
 * explanations, as a table and as image cards, while older assessments get a list of indicators
 * instead of the explanations. An event's number is its position in `assessment.events`, so the
 * same number means the same event in the explanations and the table. Nothing here keeps state: a
 * button passes its event to `onShow`, and the parent moves the chart.
 */
import { Crosshair } from "lucide-react";
import type { IpRiskAssessment, IpRiskEvent } from "#core/api/records/ip-risk.ts";
import { Button } from "#ui/controls/button.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { ExplainText } from "#ui/overlay/explain.tsx";
import { PlainTable } from "#ui/table/plain-table.tsx";
import { InlineFigures, StrengthMeter } from "../card/marks.tsx";
import { FlaggedMomentCard } from "../snippet/flagged-moment-card.tsx";
import { eventSummary, indicatorFigures } from "../wording/figures.ts";
import {
  countedIndicatorInGroup,
  IP_RISK_DROP_KINDS,
  IP_RISK_EVENT_TITLES,
  ipRiskEventBadge,
} from "../wording/labels.ts";
import { describeTiming, formatExactTime } from "../wording/times.ts";
import { IpRiskReportSection, ReportNote } from "./report-section.tsx";

export interface EventSectionProps {
  assessment: IpRiskAssessment;
  /**
   * Receives the whole event, not its number, so the parent doesn't need to know how a section
   * orders or filters its rows.
   */
  onShow: (event: IpRiskEvent) => void;
}

/**
 * Shared by the button and the explanation, which lets `EventExplanation` pass on its props
 * unchanged.
 */
interface EventProps extends Pick<EventSectionProps, "onShow"> {
  event: IpRiskEvent;
  /** The event's position among all events, starting at 1. */
  number: number;
}

/**
 * The visible text is the same for each event, so the label adds the number to tell the buttons
 * apart for screen readers. The tests find the button by this label too.
 */
const ShowOnChartButton = ({ event, number, onShow }: EventProps) => (
  <Button
    size="xs"
    variant="plain"
    aria-label={`Show event ${number} on the chart`}
    onClick={() => onShow(event)}
  >
    <Crosshair aria-hidden="true" />
    Show
  </Button>
);

export function IpRiskEventList({ assessment: { events }, onShow }: EventSectionProps) {
  // Numbers are assigned before filtering, so they still match the table. If the first of three
  // events is only context, the other two are listed as 2 and 3, not as 1 and 2. Events without a
  // kind are left out as well.
  const explainedEvents = events
    .map((event, i) => ({ event, number: i + 1 }))
    .filter(({ event }) => event.kind && event.kind !== "context");
  return (
    <IpRiskReportSection id="ipr-indicators" title="Seller-count events explained">
      {explainedEvents.length > 0 ? (
        <ul className="-my-3 divide-y divide-rule">
          {explainedEvents.map(({ event, number }) => (
            <EventExplanation key={event.id} event={event} number={number} onShow={onShow} />
          ))}
        </ul>
      ) : (
        <ReportNote>No seller-count drop or rapid fluctuation worth describing in this window.</ReportNote>
      )}
    </IpRiskReportSection>
  );
}

/**
 * Explains why the timing is given as a span: with readings at 10:00 and 14:00, a change between
 * them can't be placed more exactly.
 */
const TIMING_HELP =
  "Keepa reads a listing irregularly: the change happened after its last reading at the old level and by its first reading at the new one. Nothing narrower is claimed.";

/**
 * Expects an event that `IpRiskEventList` has let through, so its kind is set. The longer
 * explanation is preferred, and the plain detail takes its place if that is missing or empty.
 */
function EventExplanation(props: EventProps) {
  const { event, number } = props;
  const { label, tone } = ipRiskEventBadge(event);
  // Pairs each heading with its texts in the order they are shown. A list that is missing or empty
  // is dropped together with its heading, because `undefined > 0` is false too.
  const reasons = Object.entries({
    "Why it is rated this way": event.why,
    "Detail from offer records and the Buy Box": event.supporting,
    "Counterevidence (ordinary explanations that fit)": event.counterevidence,
  }).filter(([, texts]) => texts?.length > 0);
  // The left padding makes room for the number, which moves into it with an equal negative margin.
  // This way, the title lines up with the text below.
  return (
    <li data-event={event.id} data-finding={event.finding} className="grid gap-1.5 py-3 pl-6">
      <div>
        <div className="flex items-start gap-2">
          <p className="flex flex-1 flex-wrap items-baseline gap-x-2 pt-0.5">
            <span className="-ml-6 w-4 text-ink-3 text-label">{number}</span>
            <span className="font-medium">{event.title}</span>
            <StatusText tone={tone} className="text-label">
              {label}
            </StatusText>
          </p>
          <ShowOnChartButton {...props} />
        </div>
        <p className="text-ink-3 text-label">{IP_RISK_DROP_KINDS[event.kind ?? ""]}</p>
      </div>
      <ReportNote>{event.explanation || event.detail}</ReportNote>
      {event.timing && (
        <p className="text-ink-2 text-label">
          <ExplainText why={TIMING_HELP}>When Keepa saw it</ExplainText>: {describeTiming(event.timing)}
        </p>
      )}
      {reasons.map(([heading, texts]) => (
        <div key={heading} className="text-label">
          <h4 className="font-medium">{heading}</h4>
          <BulletList items={texts} className="text-ink-2" />
        </div>
      ))}
    </li>
  );
}

/** Shown for older assessments, which have no explained events. */
export const Indicators = ({ assessment }: { assessment: IpRiskAssessment }) => (
  <IpRiskReportSection id="ipr-indicators" title="Indicators">
    {assessment.indicators.length === 0 && <ReportNote>Nothing in this window adds to the index.</ReportNote>}
    <ul className="-my-3 divide-y divide-rule empty:hidden">
      {assessment.indicators.map((indicator) => {
        // Indicators of one group describe the same episode, and one that isn't counted adds
        // nothing to the index. It is still listed, but dimmed and with "Not counted again" in
        // place of its points; a counted one with 12 points shows "+12 points".
        const { key, strength, title, counted, points, detail, group } = indicator;
        // Looked up so that an uncounted indicator can name the one that counts in its place. If
        // none is found, the sentence falls back to "a stronger indicator".
        const strongerIndicator = countedIndicatorInGroup(assessment, group);
        return (
          <li key={key} className={`flex items-baseline py-3 ${counted ? "text-ink" : "text-ink-3"}`}>
            <StrengthMeter strength={strength} />
            <div className="grid flex-1 gap-1">
              <p className="flex items-baseline justify-between gap-3">
                <span className="font-medium">{title}</span>
                <span className="shrink-0 text-ink-3 text-label">
                  {counted ? `+${points} points` : "Not counted again"}
                </span>
              </p>
              <p className={counted ? "text-ink-2" : undefined}>{detail}</p>
              {!counted && (
                <p className="text-label">
                  Same episode as{" "}
                  {strongerIndicator ? `“${strongerIndicator.title}”` : "a stronger indicator"}, so it adds
                  nothing to the index.
                </p>
              )}
              <InlineFigures figures={indicatorFigures(indicator)} />
            </div>
          </li>
        );
      })}
    </ul>
  </IpRiskReportSection>
);

/**
 * Lists all events, including the context events that the explanations leave out. The numbers come
 * from the row index, so `rows` must keep the order of `events`; sorting or filtering here would
 * make them disagree with the explanations.
 */
export const DetectedEvents = ({ assessment: { events }, onShow }: EventSectionProps) => (
  <IpRiskReportSection id="ipr-events" title="Detected events" aside={events.length}>
    {events.length === 0 ? (
      <ReportNote>No drops, exits, entries or gaps were detected in this window.</ReportNote>
    ) : (
      <PlainTable
        caption="Events detected in Keepa's history, in time order"
        className="text-label [&_td]:whitespace-normal [&_:is(td,th)]:px-1.5"
        rows={events}
        columns={[
          { header: "#", numeric: true, cell: (_, index) => index + 1, className: "text-ink-3" },
          { header: "When", cell: ({ at }) => formatExactTime(at), className: "w-24 min-w-24 text-ink-2" },
          {
            header: "Event",
            // The title describes this particular event, and the line below it names its general
            // type.
            cell: ({ title, type }) => (
              <>
                <p className="font-medium">{title}</p>
                <p className="text-ink-3">{IP_RISK_EVENT_TITLES[type]}</p>
              </>
            ),
          },
          { header: "Figures", cell: (event) => eventSummary(event) || "None", className: "text-ink-2" },
          {
            header: "Strength",
            cell: ({ strength }) => <StrengthMeter strength={strength} className="w-auto" />,
          },
          {
            header: "Chart",
            hideHeader: true,
            // The header is hidden because the buttons explain themselves. The number uses the
            // same `index + 1` as the first column, so the button's label matches its row.
            cell: (event, index) => <ShowOnChartButton event={event} number={index + 1} onShow={onShow} />,
          },
        ]}
      />
    )}
  </IpRiskReportSection>
);

/**
 * Leaves out the whole section if there are no events, since `DetectedEvents` already says so. The
 * comparison with 0 matters: a bare `length &&` would make React print "0".
 */
export const FlaggedMoments = ({ assessment, onShow }: EventSectionProps) =>
  assessment.events.length > 0 && (
    <IpRiskReportSection id="ipr-moments" title="Flagged moments">
      <ReportNote>
        Each place on the Keepa chart that was flagged, drawn from Keepa's recorded points with the exact
        time. Save one as an image to keep or share it.
      </ReportNote>
      <div className="grid gap-3 @2xl:grid-cols-2">
        {assessment.events.map((event) => (
          <FlaggedMomentCard key={event.id} event={event} assessment={assessment} onShow={onShow} />
        ))}
      </div>
    </IpRiskReportSection>
  );
