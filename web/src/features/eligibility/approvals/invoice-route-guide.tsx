/*
 * Renders a fixed guide to applying with invoices, as a numbered list followed by a disclaimer. It
 * reads no record and sends nothing, so it looks the same for every approval.
 */
import { Section } from "#ui/page/section.tsx";

/**
 * The order matters, because each number is the entry's index plus 1: the first entry shows 1 and
 * the last shows 5. Titles double as React keys, so two steps can't share one. The last step names
 * states by their badge labels (Submitted, Approved, Denied), so a renamed label has to be changed
 * here too.
 */
const INVOICE_ROUTE_STEPS = [
  {
    title: "Read Amazon's request",
    body: "Open the product's request page in Seller Central (the Request approval link). It says what Amazon wants for this product: invoices, a letter of authorization, or something else.",
  },
  {
    title: "Get genuine invoices",
    body: "From a manufacturer or authorized distributor, as Amazon describes. Requirements differ by category and brand; Seller Central's page is what counts.",
  },
  {
    title: "Check them against the checklist",
    body: "Date range, your name and address as in Seller Central, the supplier's verifiable details, the product and quantity. Never create, edit or combine documents.",
  },
  {
    title: "Apply in Seller Central yourself",
    body: "Zanquill doesn't submit anything. Note the request or case ID in the record.",
  },
  {
    title: "Record Amazon's answer",
    body: "Set the status to Submitted, then Approved or Denied when Amazon replies. Amazon decides every application; nothing here guarantees approval.",
  },
];

/**
 * `className` goes to the outer `Section`, so a caller can adjust the spacing around the guide but
 * not the list inside it.
 */
export const InvoiceRouteGuide = ({ className }: { className?: string }) => (
  <Section
    eyebrow="Applying with invoices"
    description="The invoice route, step by step."
    divider
    className={className}
  >
    <ol className="grid gap-3">
      {INVOICE_ROUTE_STEPS.map(({ title, body }, index) => (
        <li key={title} className="flex gap-3">
          <span className="grid size-5 shrink-0 place-items-center rounded-pill bg-well font-medium text-ink-2 text-meta">
            {index + 1}
          </span>
          <div>
            <p className="font-medium text-ink">{title}</p>
            <p className="text-ink-2 text-label">{body}</p>
          </div>
        </li>
      ))}
    </ol>
    <p className="mt-4 text-ink-3 text-label">
      Amazon reviews every application and decides. Zanquill never creates, edits or submits documents and
      can't make approval more likely.
    </p>
  </Section>
);
