import type { ReactNode } from "react";
import { formatDateTime } from "#shared/format.ts";
import { useAge, useAsTimePasses } from "../hooks/use-age.ts";

interface AgeProps {
  at: string | null | undefined;
  /** What stands there without a readable time. */
  fallback?: ReactNode;
}

/** "3 hours ago" within a sentence. */
export const Age = ({ at, fallback = null }: AgeProps) => useAge(at) ?? fallback;

/** A text that other modules make of the present time. */
export const TimedText = ({ of: read }: { of: () => string | null | undefined }) => useAsTimePasses(read);

/** "3 hours ago", with the date and time as its tooltip. */
export function RelativeTime({ at, fallback = null, className }: AgeProps & { className?: string }) {
  const age = useAge(at);
  if (!at || !age) return fallback;
  return (
    <time dateTime={at} title={formatDateTime(at) ?? undefined} className={className}>
      {age}
    </time>
  );
}
