import type { ReactNode } from "react";
import { formatDateTime } from "#shared/format.ts";
import { useAge, useTimeBasedValue } from "../hooks/use-age.ts";

interface AgeProps {
  timestamp: string | null | undefined;
  /** Shown if the time is missing or invalid. */
  fallback?: ReactNode;
}

/** Text such as "3 hours ago", for use in a sentence. */
export const Age = ({ timestamp, fallback = null }: AgeProps) => useAge(timestamp) ?? fallback;

/** Text that depends on the current time, and is updated as time passes. */
export const TimeDependentText = ({ getText }: { getText: () => string | null | undefined }) =>
  useTimeBasedValue(getText);

/** Text such as "3 hours ago", with the date and time in a tooltip. */
export function RelativeTime({ timestamp, fallback = null, className }: AgeProps & { className?: string }) {
  const age = useAge(timestamp);
  if (!timestamp || !age) return fallback;
  return (
    <time dateTime={timestamp} title={formatDateTime(timestamp) ?? undefined} className={className}>
      {age}
    </time>
  );
}
