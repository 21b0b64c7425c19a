import type {
  ApprovalDocument,
  ApprovalRecord,
  ApprovalScope,
  ApprovalState,
  DocumentKind,
} from "#core/api/records/eligibility.ts";
import { HOUR, iso } from "#service/kernel/clock.ts";
import { type Random, random } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { calendarOf, type Day, dayText } from "#service/shop/days.ts";
import { SUPPLIERS } from "#service/shop/habits.ts";
import { checklistOf, INVOICE_STEPS, RECOMMENDED_STEPS } from "./checklists.ts";
import { measure, samplePdf } from "./documents.ts";
import { pastChecks } from "./past.ts";
import {
  approvalUrl,
  brandVerdict,
  isCategoryGated,
  originOf,
  VERDICTS,
  wasSelling,
} from "./restrictions.ts";

export type Approval = Required<ApprovalRecord>;

/** The sample records. `expiresIn` is the number of days until the approval expires. */
const STORIES: [
  ApprovalScope,
  ApprovalState,
  done: number,
  expiresIn: number | null,
  notes: string | null,
][] = [
  [
    "brand",
    "gathering_documents",
    1,
    null,
    "The supplier promised the invoice for Friday.\nAsk for a letter of authorization as well.",
  ],
  ["asin", "submitted", 6, null, "Amazon asked for photos of all sides of the package."],
  ["brand", "approved", 5, 12, "The brand's letter is about to expire: ask for a new one in time."],
  ["brand", "not_started", 0, null, null],
  ["category", "gathering_documents", 2, null, null],
  ["category", "approved", 5, 240, null],
  ["brand", "submitted", 4, null, null],
  ["asin", "denied", 6, null, "The address on the invoice didn't match Seller Central."],
  ["brand", "approved", 5, 27, null],
  ["brand", "expired", 5, -18, null],
];

/**
 * Returns the products, brands and categories for the sample records. Approved records are about products that the
 * account can sell, and the others about products that need approval.
 */
function subjectsOf(workspace: Workspace) {
  const { products } = workspace.world;
  const brands = [...new Set(products.map(({ brand }) => brand))];
  const categories = [...new Set(products.map(({ subcategory }) => subcategory))];
  const needsApproval = (asin: string) =>
    VERDICTS[pastChecks(workspace, asin).at(-1)?.verdict ?? "open"].state === "approval_required";
  const asins = products.map(({ asin }) => asin);
  const stocked = asins.filter((it) => wasSelling(workspace, it) && needsApproval(it));
  return {
    asin: () => (stocked.length >= 4 ? stocked : asins.filter(needsApproval)),
    brand: (isOpen: boolean) =>
      brands.filter((it) => brandVerdict(workspace, it) === (isOpen ? "open" : "brand-gated")),
    category: (isOpen: boolean) => categories.filter((it) => isCategoryGated(workspace, it) !== isOpen),
  };
}

function seedDocument(dice: Random, kind: DocumentKind, day: Day, expires: Day | null): ApprovalDocument {
  const name = `${kind === "loa" ? "authorization" : "invoice"}-${dice.int(10_000, 99_999)}.pdf`;
  return {
    id: dice.uuid(),
    original_filename: name,
    kind,
    supplier_name: dice.pick(SUPPLIERS).name,
    document_date: dayText(day),
    expires_on: expires === null ? null : dayText(expires),
    ...measure(samplePdf(name)),
  };
}

export function seedApprovals(workspace: Workspace): Approval[] {
  const { at, hasPast } = originOf(workspace);
  if (!hasPast) return [];
  const dice = random(`${workspace.id} approvals`);
  const subjects = subjectsOf(workspace);
  const taken = new Set<string>();
  const stories = workspace.world.size === "large" ? [...STORIES, ...STORIES] : STORIES;

  return stories.flatMap(([scope, state, done, expiresIn, notes], i) => {
    const subject = dice.pick(subjects[scope](state === "approved").filter((it) => !taken.has(it)));
    if (!subject) return [];
    taken.add(subject);
    const isRepeat = i >= STORIES.length;
    const updated = at - (3 + i * i * 9) * HOUR;
    const expires =
      expiresIn === null ? null : calendarOf(workspace).dayAt(at) + expiresIn * (isRepeat ? 2 : 1);
    const product = workspace.world.products.find((it) =>
      [it.asin, it.brand, it.subcategory].includes(subject),
    );
    const caseId = done > 3 && `Case ${dice.text(11, "123456789")}`;
    return {
      id: dice.uuid(),
      scope,
      scope_value: subject,
      state,
      approval_link: product && done > 0 ? approvalUrl(workspace, product.asin) : null,
      expires_on: expires === null ? null : dayText(expires),
      remind_on: expires === null ? null : dayText(expires - 7),
      notes: [caseId, !isRepeat && notes].filter(Boolean).join("\n") || null,
      checklist: checklistOf(scope === "asin" ? INVOICE_STEPS : RECOMMENDED_STEPS, done),
      documents: [
        ...(done > 1
          ? [seedDocument(dice, "invoice", calendarOf(workspace).dayAt(updated) - dice.int(5, 60), null)]
          : []),
        ...(expires !== null && scope === "brand" ? [seedDocument(dice, "loa", expires - 365, expires)] : []),
      ],
      updated_at: iso(updated),
    };
  });
}
