/*
 * Renders the top of the dashboard: a greeting for the time of day, a one-sentence summary of the
 * figures, a period switch and a search box. The dashboard data and the period setter come from
 * the parent, so the switch shows the parent's period and reports changes back to it. The search
 * text is local to the box, and a submit turns it into a navigation to a product page or to the
 * research page.
 */
import { Search } from "lucide-react";
import { type FormEvent, useState } from "react";
import { PRODUCT_SEARCH_LIMIT } from "#core/api/limits.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { firstNameOf } from "#core/session/display-name.ts";
import { getProductPageLink } from "#frame/navigation/page-links.ts";
import { capitalize, formatCount, isAsin, joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { useTimeBasedValue } from "#ui/hooks/use-age.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import {
  HOME_PERIODS,
  type HomeDashboardData,
  type HomePeriod,
  periodWords,
} from "../data/use-home-dashboard-data.ts";

function homeGreeting(): string {
  // Uses the hour on the user's own clock: 11:59 is still morning, 12:00 starts the afternoon and
  // 18:00 the evening. The hours after midnight count as morning.
  const hour = new Date().getHours();
  if (hour < 12) return "Good morning";
  return hour < 18 ? "Good afternoon" : "Good evening";
}

/** Leaves out phrases whose data hasn't loaded yet. */
function formatSummary({ pipeline, unreadCount, queries: { leads } }: HomeDashboardData): string {
  // The unread count is compared with null because 0 is a loaded value with its own phrase. If no
  // phrase is left, the empty result is returned without a full stop, and the header renders a
  // line break in its place to keep the line's height.
  const phrases = joinWithDots(
    pipeline &&
      (pipeline.ready > 0
        ? `${formatCount(pipeline.ready, "lead")} ready to buy`
        : "no lead ready to buy yet"),
    leads.data && `${formatCount(leads.data.total, "lead")} in your pipeline`,
    unreadCount !== null && (unreadCount > 0 ? formatCount(unreadCount, "unread alert") : "no unread alerts"),
  );
  // Don't allow a line break between a number and its noun.
  return phrases && `${capitalize(phrases)}.`.replace(/(\d) /g, "$1\u00a0");
}

const PERIOD_OPTIONS = HOME_PERIODS.map((value) => ({
  value,
  label: periodWords(value),
  title: `Show the last ${periodWords(value)}`,
}));

const HomePeriodSwitch = (props: { value: HomePeriod; onChange: (period: HomePeriod) => void }) => (
  <SegmentSwitch label="Period" options={PERIOD_OPTIONS} {...props} />
);

export function HomeHeader({
  dashboard,
  setPeriod,
}: {
  dashboard: HomeDashboardData;
  setPeriod: (period: HomePeriod) => void;
}) {
  const firstName = firstNameOf(useAuth());
  // Passes the function itself, not its result, so that the hook can work out the greeting again
  // later.
  const greeting = useTimeBasedValue(homeGreeting);
  return (
    <PageHeader
      variant="hero"
      plane={null}
      title={`${greeting}${firstName ? `, ${firstName}` : ""}`}
      description={formatSummary(dashboard) || <br />}
      className="mb-0 min-h-0"
      actions={
        <>
          <HomePeriodSwitch value={dashboard.period} onChange={setPeriod} />
          <HomeSearchBox />
        </>
      }
    />
  );
}

function HomeSearchBox() {
  const [searchText, setSearchText] = useState("");
  const navigate = useAppNavigate();
  function search(event: FormEvent) {
    // Without this, the browser would submit the form itself and reload the page.
    event.preventDefault();
    const text = searchText.trim();
    // Blank text does nothing. " b0sb000001 " is trimmed and opens the product page of B0SB000001,
    // while "blue mug" becomes /research?q=blue%20mug.
    if (text)
      navigate(
        isAsin(text) ? getProductPageLink(text.toUpperCase()) : `/research?q=${encodeURIComponent(text)}`,
      );
  }
  return (
    <form role="search" aria-label="Research a product" onSubmit={search} className="relative flex gap-2">
      <Search aria-hidden="true" className="pointer-events-none absolute top-2 left-2.5 size-4 text-ink-3" />
      <Input
        aria-label="Search by ASIN, UPC, EAN or keyword"
        placeholder="ASIN, UPC or keyword"
        maxLength={PRODUCT_SEARCH_LIMIT}
        autoComplete="off"
        spellCheck={false}
        value={searchText}
        onChange={(event) => setSearchText(event.target.value)}
        className="h-8 w-52 pl-8.5"
      />
      <Button type="submit" variant="primary">
        Research
      </Button>
    </form>
  );
}
