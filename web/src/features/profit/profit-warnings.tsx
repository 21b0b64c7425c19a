/*
 * Renders the warnings as a labelled list, or nothing without them; each text is also its React
 * key, so duplicates would clash.
 */
import { StatusText } from "#ui/tone.tsx";

export const ProfitWarnings = ({ warnings }: { warnings: readonly string[] }) =>
  warnings.length > 0 && (
    <ul aria-label="Warnings about these figures" className="grid gap-1 text-label">
      {warnings.map((warning) => (
        <StatusText key={warning} as="li" tone="warn">
          {warning}
        </StatusText>
      ))}
    </ul>
  );
