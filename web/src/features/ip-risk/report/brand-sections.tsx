/*
 * Renders the parts of the report that concern the brand and not the product's own history: its
 * relationship to a seller, its other analysed products, and its entries on the complaints list.
 * Each component takes only the slice of the assessment it needs and holds no state. Each also has
 * a text for missing data, so a section never appears empty.
 */
import type { IpRiskAssessment } from "#core/api/records/ip-risk.ts";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { IpRiskCategoryChip } from "../category-chip.tsx";
import { IP_RISK_CATEGORY_ORDER, ipRiskCategoryLabel } from "../vocabulary.ts";
import { ipRiskSellerName } from "../wording/labels.ts";
import { IpRiskFigures, IpRiskReportSection, ReportNote } from "./report-section.tsx";

/**
 * Without a matched seller, the figure reads "None identified" and the line with the basis is left
 * out, since there is no match to justify.
 */
export const BrandRelationship = ({
  brand: { name, affiliation_label, matched_seller: matchedSeller },
}: Pick<IpRiskAssessment, "brand">) => (
  <IpRiskReportSection id="ipr-brand" title="Brand relationship">
    <IpRiskFigures
      figures={{
        Brand: name,
        Relationship: affiliation_label,
        "Matched seller": matchedSeller ? ipRiskSellerName(matchedSeller) : "None identified",
      }}
    />
    {matchedSeller && <ReportNote>Basis: {matchedSeller.basis}</ReportNote>}
    <p className="text-ink-3 text-label">
      A name match is a lead to check, not proof that a seller is the brand owner or works for it.
    </p>
  </IpRiskReportSection>
);

/**
 * Categories appear in the shared order, not in that of the data, and those with a count of zero
 * or no count are skipped: `{ high: 2, elevated: 0 }` gives a single chip with "× 2". If the
 * brand-level data isn't available, its own reason comes first, and the hint about Settings
 * replaces a missing or empty one.
 */
export const BrandLevelSummary = ({
  brand: { brand_level: brandLevel },
}: Pick<IpRiskAssessment, "brand">) => (
  <IpRiskReportSection id="ipr-brand-level" title="Across this brand">
    {brandLevel.available ? (
      <>
        <ReportNote>{brandLevel.asins_analyzed} products of this brand analysed in your workspace</ReportNote>
        <ul aria-label="Products by category" className="flex flex-wrap gap-x-5 gap-y-1">
          {IP_RISK_CATEGORY_ORDER.filter((category) => brandLevel.categories[category]).map((category) => (
            <li key={category} className="flex items-center gap-1.5 text-ink-2 text-label">
              <IpRiskCategoryChip category={category} size="sm" />× {brandLevel.categories[category]}
              <span className="sr-only">{ipRiskCategoryLabel(category)}</span>
            </li>
          ))}
        </ul>
        <BulletList items={brandLevel.findings} className="text-ink-2" />
      </>
    ) : (
      <ReportNote>
        {brandLevel.reason ||
          "Brand-level analysis is off. Turn it on in Settings to compare this brand's products."}
      </ReportNote>
    )}
  </IpRiskReportSection>
);

/**
 * An empty list is stated in words, without the failure tone that each record gets. A record
 * without a marketplace drops the "for …" part. The closing line stays in both cases, because the
 * limits of the list apply to an absence as well.
 */
export const ComplaintsList = ({ external: { records, disclaimer } }: Pick<IpRiskAssessment, "external">) => (
  <IpRiskReportSection id="ipr-external" title="Reported-complaints list">
    <ReportNote>
      Zanquill's reported-complaints list, per marketplace. An entry here is a report on record, not a
      pattern: it is separate from the history read above.
    </ReportNote>
    {records.length === 0 ? (
      <StatusText as="p">Not on the reported-complaints list</StatusText>
    ) : (
      <ul aria-label="Reported-complaints list records" className="grid gap-2">
        {records.map(({ label, detail, marketplace }) => (
          <li key={`${marketplace} ${label} ${detail}`}>
            <StatusText tone="fail">
              On the reported-complaints list{marketplace && ` for ${marketplace}`}
            </StatusText>
            <ReportNote>
              {label}: {detail}
            </ReportNote>
          </li>
        ))}
      </ul>
    )}
    <p className="text-ink-3 text-label">The list has no dates or counts. {disclaimer}</p>
  </IpRiskReportSection>
);
