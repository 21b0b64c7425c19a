/*
 * Renders a product's eligibility in a table cell, the buttons that ask Amazon again, and a panel
 * section that joins the two. The state lives in the handle from `useEligibilityCells`: the cell
 * only displays what it is given, the buttons call `recheck`, and `observe` supplies the ref
 * through which the hook learns of the element. Without an Amazon connection, a link to the
 * integrations page takes the place of the buttons.
 */
import { RefreshCw } from "lucide-react";
import type { Ref } from "react";
import { Button, type ButtonProps } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import {
  ELIGIBILITY_CELL_LABELS,
  ELIGIBILITY_CELL_TONES,
  type EligibilityCellInfo,
  isPending,
} from "./cell-status.ts";
import {
  CELL_CLASS,
  CELL_LINK_CLASS,
  formatCellTooltip,
  ReasonText,
  RequestApprovalButton,
} from "./checks/cell-parts.tsx";
import type { EligibilityCellsHandle } from "./use-eligibility-cells.ts";

interface EligibilityCellProps {
  cell: EligibilityCellInfo;
  /** The result of `observe` from `useEligibilityCells`. */
  ref?: Ref<HTMLDivElement>;
}

export function EligibilityCell({
  cell: { status, reason, approvalUrl, checkedAt },
  ref,
}: EligibilityCellProps) {
  // A status without a tone counts as in progress and gets a spinner instead of coloured text.
  const tone = ELIGIBILITY_CELL_TONES[status];
  return (
    <div ref={ref} title={formatCellTooltip(reason, checkedAt)} className={CELL_CLASS}>
      {tone ? (
        <StatusText tone={tone} data-status={status} className="whitespace-nowrap">
          {ELIGIBILITY_CELL_LABELS[status]}
        </StatusText>
      ) : (
        <span data-status={status} className="inline-flex items-center gap-1.5 whitespace-nowrap text-ink-3">
          <Spinner />
          {ELIGIBILITY_CELL_LABELS[status]}
        </span>
      )}
      {status === "approval_required" && approvalUrl && (
        <RequestApprovalButton url={approvalUrl} title="Amazon's own approval page (Seller Central)" />
      )}
      {status === "unknown" && reason && <ReasonText>{reason}</ReasonText>}
    </div>
  );
}

/**
 * `disabled` stands before the spread, so a caller's own value wins. Otherwise the button is
 * locked while loading, which keeps a second click from asking twice.
 */
const RecheckButton = ({ children, ...attributes }: ButtonProps) => (
  <Button type="button" size="sm" disabled={attributes.loading} {...attributes}>
    <RefreshCw aria-hidden="true" />
    {children}
  </Button>
);

interface EligibilityRecheckBarProps {
  elig: EligibilityCellsHandle;
  /** The products to check again. By default, all products in the table. */
  targets?: readonly string[];
}

export function EligibilityRecheckBar({ elig, targets }: EligibilityRecheckBarProps) {
  // Only an explicit `false` leads to the link. Null or undefined keeps the button.
  if (elig.connected === false) {
    return (
      <p className="flex flex-wrap items-center gap-x-1.5 text-ink-2 text-label">
        <PlaneMark plane="amazon" decorative />
        Eligibility needs your Amazon account.{" "}
        <Link href="/integrations" className={`${CELL_LINK_CLASS} underline`}>
          Connect Amazon
        </Link>
      </p>
    );
  }
  // An empty `targets` array isn't the same as a missing one: with `[]` and 40 products in the
  // table, the result is 0 and nothing renders, while without `targets` the 40 count and the
  // button shows.
  if ((targets?.length ?? elig.count) === 0) return null;
  return (
    <RecheckButton
      loading={elig.checking}
      title="Asks Amazon again for every product shown, even where a recent answer is stored (in case you've been ungated). Only the ASINs are sent."
      onClick={() => elig.recheck(targets)}
    >
      {elig.checking ? `Checking eligibility (${elig.checkingCount})…` : "Recheck all shown"}
    </RecheckButton>
  );
}

interface ProductEligibilityLineProps {
  /**
   * Has to be the cell of `asin` below, since the section shows this status but rechecks that
   * product. The button's loading state comes from here too, not from `elig.checking`, so it stays
   * usable while only other products are being checked.
   */
  cell: EligibilityCellInfo;
  elig: EligibilityCellsHandle;
  asin: string;
}

/** The eligibility of one product, for the panel next to a list. */
export const ProductEligibilityLine = ({ cell, elig, asin }: ProductEligibilityLineProps) => (
  <section aria-label="Eligible to sell" className="grid gap-1.5">
    <p className="font-medium text-ink-2 text-label">
      <PlaneMark plane="amazon" decorative />
      Eligible to sell <span className="aura:hidden">· </span>
      <span className="aura:font-normal aura:text-ink-3">your Amazon account, condition New</span>
    </p>
    <div className="flex flex-wrap items-start justify-between gap-x-4 gap-y-2">
      <EligibilityCell cell={cell} ref={elig.observe(asin)} />
      {elig.connected === false ? (
        <EligibilityRecheckBar elig={elig} />
      ) : (
        <RecheckButton
          loading={isPending(cell)}
          title="Asks Amazon again for this product, even though a recent answer is stored (in case you've been ungated)."
          onClick={() => elig.recheck([asin])}
        >
          {isPending(cell) ? "Checking…" : "Recheck"}
        </RecheckButton>
      )}
    </div>
  </section>
);
