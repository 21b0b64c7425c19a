/*
 * Displays Keepa facts and score parts so that a missing value is never left blank, but replaced
 * by a mark that explains why. Lists and grids of facts pass each value through the same
 * component, and the score breakdown applies the same idea to its parts.
 */
import type { ReactNode } from "react";
import type { KeepaScorePart } from "#core/api/records/keepa.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";

export const KeepaUnknownMark = ({ why = "Keepa returned no value" }: { why?: string }) => (
  <UnknownValue why={why} />
);

export interface KeepaFact {
  label: string;
  value?: ReactNode;
  /** Why the value is missing. */
  unknownReason?: string;
  hint?: string;
}

/**
 * Only null and undefined count as missing, so a value of 0 is still shown. An undefined reason
 * falls back to the mark's default text.
 */
export const KeepaValue = ({ value, unknownReason }: Pick<KeepaFact, "value" | "unknownReason">) =>
  value ?? <KeepaUnknownMark why={unknownReason} />;

/**
 * The label is also the React key, so labels must be unique within one list.
 */
const FactList = ({ facts }: { facts: readonly KeepaFact[] }) => (
  <KeyValueList>
    {facts.map(({ label, hint, ...valueProps }) => (
      <KeyValueRow key={label} label={label} hint={hint}>
        <KeepaValue {...valueProps} />
      </KeyValueRow>
    ))}
  </KeyValueList>
);

export function KeepaFactsGrid({ facts, columns = 1 }: { facts: readonly KeepaFact[]; columns?: 1 | 2 }) {
  if (columns === 1) return <FactList facts={facts} />;
  // Rounds up, so the first column gets the extra fact: 5 facts are split into 3 and 2.
  const half = Math.ceil(facts.length / 2);
  return (
    <div className="@container">
      <div className="grid items-start gap-x-10 gap-y-4 @xl:grid-cols-2">
        <FactList facts={facts.slice(0, half)} />
        <FactList facts={facts.slice(half)} />
      </div>
    </div>
  );
}

/** The weighted parts of a score, where higher is better, or of a risk, where higher is worse. */
export const ScoreBreakdown = ({
  parts,
  kind,
}: {
  /**
   * The weight is a fraction, so 0.25 is shown as "× 25%".
   */
  parts: readonly KeepaScorePart[];
  /**
   * Selects both the field to read from each part and the bar color. The field's value is used
   * directly as the bar's width in percent; a missing one leaves the bar empty.
   */
  kind: "score" | "risk";
}) => (
  <ul className="grid content-start gap-3.5">
    {parts.map(({ key, label, weight, explanation, ...values }) => (
      <li key={key} className="grid gap-1.5">
        <div className="flex items-baseline justify-between gap-4 text-copy">
          <span className="text-ink-2">{label}</span>
          <span className="whitespace-nowrap">
            {values[kind] ?? <UnknownValue />}
            <MutedText> × {Math.round(weight * 100)}%</MutedText>
          </span>
        </div>
        <div aria-hidden="true" className="h-1 overflow-hidden rounded-full bg-well">
          <div
            className={mergeClasses("h-full rounded-full", kind === "score" ? "bg-positive" : "bg-warning")}
            style={{ width: `${values[kind] ?? 0}%` }}
          />
        </div>
        <p className="text-ink-3 text-label">{explanation}</p>
      </li>
    ))}
  </ul>
);
