/*
 * Shows badges, tags, counts, data-status badges and callouts side by side, each group inside a
 * named Specimen. Demo holds no state: what it draws comes from two module-level constants and
 * from literals in its markup. BADGES drives the first row through a map, while ESTIMATE feeds two
 * DataStatusBadge elements that differ only in the compact flag. The default export passes Demo on
 * together with a title and a sort number.
 */
import { PackageCheck } from "lucide-react";
import { Button } from "../controls/button.tsx";
import { Link } from "../controls/link.tsx";
import { Badge, type BadgeVariant, CountBadge, Tag } from "../display/badge.tsx";
import { DataStatusBadge, type Provenance, SampleDataBadge } from "../product/provenance.tsx";
import { Callout, CalloutAction, CalloutDescription, CalloutTitle } from "../status/callout.tsx";
import { Specimen } from "./specimen.tsx";

/**
 * Each pair is a variant and its text. The variant doubles as the React key in Demo, so a variant
 * may appear only once here; a second example of one, such as the "up" badge with an icon, is
 * written out by hand instead.
 */
const BADGES: [BadgeVariant, string][] = [
  ["neutral", "FBA"],
  ["outline", "Bundle"],
  ["ghost", "Draft"],
  ["mark", "New"],
  ["up", "Selling"],
  ["down", "Suppressed"],
  ["caution", "Low stock"],
  ["info", "Reviewing"],
  ["pending", "Queued"],
  ["idle", "Paused"],
  ["link", "3 sellers"],
];

/**
 * The time is worked out once, when the module loads: 3 * 3,600,000 ms is 10,800,000 ms, so the
 * estimate starts out three hours old however late the page is opened. A fixed date would age with
 * the code.
 */
const ESTIMATE: Provenance = {
  status: "estimated",
  source: "keepa",
  as_of: new Date(Date.now() - 3 * 3_600_000).toISOString(),
  confidence: "medium",
  note: "Based on 90 days of sales rank",
};

/**
 * The awkward inputs are deliberate coverage: a count of 0, a count of 1250 that needs four
 * digits, a tag without a color and a tag with a long name. The badge with asChild wraps a Link,
 * so the link supplies the element.
 */
const Demo = () => (
  <>
    <Specimen name="Badges">
      {BADGES.map(([variant, text]) => (
        <Badge key={variant} variant={variant}>
          {text}
        </Badge>
      ))}
      <Badge variant="up" icon={PackageCheck}>
        Received
      </Badge>
      <Badge asChild variant="mark">
        <Link href="/leads">12 leads</Link>
      </Badge>
    </Specimen>
    <Specimen name="Compact">
      <span data-density="compact" className="flex gap-3">
        <Badge>FBM</Badge>
        <Badge variant="caution">Aging</Badge>
      </span>
    </Specimen>
    <Specimen name="Tags">
      <Tag color="#4f9d69">Kitchen</Tag>
      <Tag color="#c8703a">Q4 gifts</Tag>
      <Tag>No color</Tag>
      <Tag color="#7a6bd0">Wholesale from Northern Trading Company</Tag>
    </Specimen>
    <Specimen name="Counts">
      <CountBadge count={0} />
      <CountBadge count={1250} />
      <CountBadge count={4} unread />
      <CountBadge count={18} boxed />
      <CountBadge count={7} boxed unread />
    </Specimen>
    <Specimen name="Data sources">
      <DataStatusBadge provenance={ESTIMATE} />
      <DataStatusBadge provenance={ESTIMATE} compact />
      <SampleDataBadge />
    </Specimen>
    <Specimen name="Callouts">
      <div className="grid w-full gap-3">
        <Callout>
          <CalloutTitle>Fees are from yesterday</CalloutTitle>
          <CalloutDescription>Amazon updates its fee preview once a day.</CalloutDescription>
        </Callout>
        <Callout variant="caution">
          <CalloutTitle>2 shipments wait for box contents</CalloutTitle>
          <CalloutDescription>
            Add them before Friday, or Amazon charges a manual processing fee.{" "}
            <Link href="/shipments">Open shipments</Link>
          </CalloutDescription>
          <CalloutAction>
            <Button size="sm" variant="ghost">
              Dismiss
            </Button>
          </CalloutAction>
        </Callout>
        <Callout variant="down">
          <CalloutTitle>Your listing "Bamboo lunch box" was suppressed</CalloutTitle>
          <CalloutDescription>
            <p>The main image has text on it.</p>
            <p>Replace the image, and the listing will return within a day.</p>
          </CalloutDescription>
        </Callout>
        <Callout variant="up">
          <CalloutTitle>You're approved to sell in Toys &amp; Games</CalloutTitle>
        </Callout>
      </div>
    </Specimen>
  </>
);

export default { title: "Badges and callouts", order: 50, Demo };
