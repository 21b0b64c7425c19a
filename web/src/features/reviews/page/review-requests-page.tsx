/*
 * Puts the review page together: a header with a summary line, banners for connection problems,
 * and the tabs. The selected tab lives in the URL, so the tab triggers and the summary's "need a
 * look" button change the same state. No tab is rendered before the overview has loaded, since the
 * tabs take it as a prop. The actions are created once at this level, so their latest results
 * survive a switch between tabs.
 */
import type { ReactNode } from "react";
import type { ReviewOverview } from "#core/api/records/reviews.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { type UrlFormat, useUrlState } from "#ui/hooks/use-url-state.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { getTintedBoxClasses } from "#ui/status/callout.tsx";
import { HeaderSkeleton, LoadingBlock } from "#ui/status/loading.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { ReviewBlocklistTab } from "../blocklist/review-blocklist-tab.tsx";
import { ReviewCampaignsTab } from "../campaigns/review-campaigns-tab.tsx";
import { ReviewOrdersTab } from "../lists/review-orders-tab.tsx";
import { ReviewRequestsTab } from "../lists/review-requests-tab.tsx";
import { useReviewOverview } from "./queries.ts";
import { useReviewActions } from "./use-review-actions.ts";
import { REVIEW_ROLES_ADVICE } from "./vocabulary.ts";

/**
 * The triggers, the contents and the check of the URL value are derived from this list, so a new
 * tab needs just an entry here. The order is the display order.
 */
const TABS = [
  { value: "campaigns", label: "Campaigns", View: ReviewCampaignsTab },
  { value: "requests", label: "Requests", View: ReviewRequestsTab },
  { value: "orders", label: "Orders", View: ReviewOrdersTab },
  { value: "blocklist", label: "Blocklist", View: ReviewBlocklistTab },
];

const URL_FORMAT: UrlFormat<{ tab: string }> = {
  // A missing or unknown name falls back to "campaigns", so an address with `tab=xyz` still opens
  // a view.
  read: (query) => ({ tab: TABS.find(({ value }) => value === query.get("tab"))?.value ?? "campaigns" }),
  // The default tab is written as `false` rather than by name, while "requests" becomes
  // `tab=requests`.
  write: ({ tab }) => ({ tab: tab !== "campaigns" && tab }),
};

export function ReviewRequestsPage() {
  const [{ tab }, setUrlState] = useUrlState({ tab: "campaigns" }, URL_FORMAT);
  const { data: overview, error, refetch } = useReviewOverview();
  // Has to stay above the early returns, because React needs the same hooks in the same order on
  // each render.
  const actions = useReviewActions();
  const headerProps = { title: "Review requests", plane: "amazon", about: <ReviewRequestsInfo /> } as const;

  // An error replaces the page just when there is no overview to show. If a later refetch fails,
  // the overview loaded before stays on screen along with the tabs.
  if (!overview && error)
    return (
      <>
        <PageHeader
          {...headerProps}
          description="Amazon's standard review request for your own orders, by campaign or one order at a time."
        />
        <ErrorState dataName="review requests" error={error} onRetry={refetch} />
      </>
    );
  if (!overview)
    return (
      <div className="grid gap-6">
        <HeaderSkeleton />
        <LoadingBlock />
      </div>
    );
  return (
    <Tabs mode="tabs" value={tab} onValueChange={(tab) => setUrlState({ tab })} className="gap-0">
      <PageHeader
        {...headerProps}
        description={
          <OverviewLine overview={overview} onShowProblems={() => setUrlState({ tab: "requests" })} />
        }
        tabs={
          <TabsList aria-label="Review request views">
            {TABS.map(({ value, label }) => (
              <TabsTrigger key={value} value={value}>
                {label}
              </TabsTrigger>
            ))}
          </TabsList>
        }
      />
      <Banners overview={overview} />
      {TABS.map(({ value, View }) => (
        <TabsContent key={value} value={value}>
          <View overview={overview} actions={actions} />
        </TabsContent>
      ))}
    </Tabs>
  );
}

function OverviewLine({
  overview,
  onShowProblems,
}: {
  overview: ReviewOverview;
  /**
   * Opens the requests tab without choosing a state there.
   */
  onShowProblems: () => void;
}) {
  const syncAge = useAge(overview.orders_synced_at);
  // Failed and unknown requests are the ones that need a decision. A count that is absent adds 0,
  // so 2 failed and no unknown ones make 2. At 0, the button disappears together with its
  // separator.
  const problemCount = (overview.counts.failed ?? 0) + (overview.counts.unknown ?? 0);
  const separator = <MutedText> · </MutedText>;
  return (
    <>
      {formatCount(overview.campaigns_active, "campaign")} on
      {separator}
      {syncAge ? `Orders synced ${syncAge}` : "No orders synced yet"}
      {problemCount > 0 && (
        <>
          {separator}
          <Button
            type="button"
            variant="link"
            className="text-copy text-negative aura:text-copy"
            onClick={onShowProblems}
          >
            {formatCount(problemCount, "request")} need a look
          </Button>
        </>
      )}
    </>
  );
}

function Banners({ overview: { connected, connection_detail, role_check } }: { overview: ReviewOverview }) {
  // Compares with `false` strictly, so a role check that is missing doesn't count as a refusal. A
  // failed check without details gives an empty text, which the pattern below doesn't match.
  const checkError = role_check?.ok === false ? String(role_check.detail ?? "") : "";
  // Searches the error text, ignoring case, because the advice in the banner is just about roles.
  // "403 Forbidden" shows the banner, whereas "Timeout" doesn't.
  const isRoleMissing = /role|403|denied/i.test(checkError);
  // The two conditions are independent, so both banners can appear at once.
  return (
    <>
      {!connected && (
        <ReviewBanner
          tone="amazon"
          title="Connect your Amazon seller account to send review requests"
          body={connection_detail ?? "Review requests use your own orders and your own seller account."}
          action={
            <LinkButton href="/integrations" variant="primary" size="sm">
              Connect your Amazon seller account
            </LinkButton>
          }
        />
      )}
      {isRoleMissing && (
        <ReviewBanner
          tone="danger"
          title="Amazon refused the Solicitations check"
          body={REVIEW_ROLES_ADVICE}
        />
      )}
    </>
  );
}

interface ReviewBannerProps {
  tone: "amazon" | "danger";
  title: string;
  body: string;
  action?: ReactNode;
}

/**
 * A "danger" banner is an alert, which screen readers announce at once; the other tone is a
 * status, which waits for a pause. The full stop after the title is added here, so callers leave
 * it out.
 */
const ReviewBanner = ({ tone, title, body, action }: ReviewBannerProps) => (
  <div
    role={tone === "danger" ? "alert" : "status"}
    className={`mb-4 flex flex-wrap items-center gap-x-4 gap-y-2 ${getTintedBoxClasses(tone === "danger" ? "down" : "info")}`}
  >
    <p className="min-w-64 flex-1 text-copy text-ink-2">
      <span className={`font-medium ${tone === "danger" ? "text-negative" : "text-ink"}`}>{title}.</span>{" "}
      {body}
    </p>
    {action}
  </div>
);

/**
 * The rule about requests that Amazon may have received is also stated in the "unknown" warning of
 * `useReviewActions`, so both texts have to change together.
 */
const ReviewRequestsInfo = () => (
  <div className="grid gap-2">
    <p>
      Amazon's standard “Request a Review” for your own orders, once per order, inside Amazon's 5–30 days
      after delivery window. Amazon writes and sends the email; there are no custom messages.
    </p>
    <p>
      New-customer targeting isn't available: it would need buyer data Amazon restricts. Zanquill never
      resends a request Amazon may have received (timeout, server error): re-check it first.
    </p>
  </div>
);
