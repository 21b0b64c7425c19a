import type {
  ApprovalDocument,
  ApprovalRecord,
  ApprovalScope,
  ApprovalState,
  DocumentKind,
} from "#core/api/records/eligibility.ts";
import { HOUR, toIsoString } from "#service/kernel/clock.ts";
import { createRandom, type Random } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Day, formatDay, getCalendar } from "#service/shop/days.ts";
import { SUPPLIERS } from "#service/shop/habits.ts";
import { createChecklist, INVOICE_STEPS, RECOMMENDED_STEPS } from "./checklists.ts";
import { createSamplePdf, getFileDetails } from "./documents.ts";
import { getPastChecks } from "./past.ts";
import {
  getApprovalUrl,
  getBrandVerdict,
  getOrigin,
  isCategoryGated,
  VERDICTS,
  wasSelling,
} from "./restrictions.ts";

export type Approval = Required<ApprovalRecord>;

/** The sample records. `expiresIn` is the number of days until the approval expires. */
const SAMPLE_RECORDS: [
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
function getSubjects(workspace: Workspace) {
  const { products } = workspace.world;
  const brands = [...new Set(products.map(({ brand }) => brand))];
  const categories = [...new Set(products.map(({ subcategory }) => subcategory))];
  const needsApproval = (asin: string) =>
    VERDICTS[getPastChecks(workspace, asin).at(-1)?.verdict ?? "open"].state === "approval_required";
  const asins = products.map(({ asin }) => asin);
  const stockedAsins = asins.filter((it) => wasSelling(workspace, it) && needsApproval(it));
  return {
    asin: () => (stockedAsins.length >= 4 ? stockedAsins : asins.filter(needsApproval)),
    brand: (isOpen: boolean) =>
      brands.filter((it) => getBrandVerdict(workspace, it) === (isOpen ? "open" : "brand-gated")),
    category: (isOpen: boolean) => categories.filter((it) => isCategoryGated(workspace, it) !== isOpen),
  };
}

function createSampleDocument(
  rng: Random,
  kind: DocumentKind,
  day: Day,
  expiryDay: Day | null,
): ApprovalDocument {
  const name = `${kind === "loa" ? "authorization" : "invoice"}-${rng.int(10_000, 99_999)}.pdf`;
  return {
    id: rng.uuid(),
    original_filename: name,
    kind,
    supplier_name: rng.pick(SUPPLIERS).name,
    document_date: formatDay(day),
    expires_on: expiryDay === null ? null : formatDay(expiryDay),
    ...getFileDetails(createSamplePdf(name)),
  };
}

export function createSampleApprovals(workspace: Workspace): Approval[] {
  const { at, hasPast } = getOrigin(workspace);
  if (!hasPast) return [];
  const rng = createRandom(`${workspace.id} approvals`);
  const subjects = getSubjects(workspace);
  const usedSubjects = new Set<string>();
  const sampleRecords =
    workspace.world.size === "large" ? [...SAMPLE_RECORDS, ...SAMPLE_RECORDS] : SAMPLE_RECORDS;

  return sampleRecords.flatMap(([scope, state, doneCount, expiresIn, notes], i) => {
    const subject = rng.pick(subjects[scope](state === "approved").filter((it) => !usedSubjects.has(it)));
    if (!subject) return [];
    usedSubjects.add(subject);
    const isRepeat = i >= SAMPLE_RECORDS.length;
    const updatedAt = at - (3 + i * i * 9) * HOUR;
    const expiryDay =
      expiresIn === null ? null : getCalendar(workspace).getDayAt(at) + expiresIn * (isRepeat ? 2 : 1);
    const product = workspace.world.products.find((it) =>
      [it.asin, it.brand, it.subcategory].includes(subject),
    );
    const caseId = doneCount > 3 && `Case ${rng.text(11, "123456789")}`;
    return {
      id: rng.uuid(),
      scope,
      scope_value: subject,
      state,
      approval_link: product && doneCount > 0 ? getApprovalUrl(workspace, product.asin) : null,
      expires_on: expiryDay === null ? null : formatDay(expiryDay),
      remind_on: expiryDay === null ? null : formatDay(expiryDay - 7),
      notes: [caseId, !isRepeat && notes].filter(Boolean).join("\n") || null,
      checklist: createChecklist(scope === "asin" ? INVOICE_STEPS : RECOMMENDED_STEPS, doneCount),
      documents: [
        ...(doneCount > 1
          ? [
              createSampleDocument(
                rng,
                "invoice",
                getCalendar(workspace).getDayAt(updatedAt) - rng.int(5, 60),
                null,
              ),
            ]
          : []),
        ...(expiryDay !== null && scope === "brand"
          ? [createSampleDocument(rng, "loa", expiryDay - 365, expiryDay)]
          : []),
      ],
      updated_at: toIsoString(updatedAt),
    };
  });
}
