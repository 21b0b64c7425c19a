import type { ReactNode } from "react";
import { formatDateTime } from "#shared/format.ts";
import { useAge, useAsTimePasses } from "../hooks/use-age.ts";

interface AgeProps {
  at: string | null | undefined;
  /** Shown if the time is missing or invalid. */
  fallback?: ReactNode;
}

/** Text such as "3 hours ago", for use in a sentence. */
export const Age = ({ at, fallback = null }: AgeProps) => useAge(at) ?? fallback;

/** Text that depends on the current time, and is updated as time passes. */
export const TimedText = ({ of: read }: { of: () => string | null | undefined }) => useAsTimePasses(read);

/** Text such as "3 hours ago", with the date and time in a tooltip. */
export function RelativeTime({ at, fallback = null, className }: AgeProps & { className?: string }) {
  const age = useAge(at);
  if (!at || !age) return fallback;
  return (
    <time dateTime={at} title={formatDateTime(at) ?? undefined} className={className}>
      {age}
    </time>
  );
}
