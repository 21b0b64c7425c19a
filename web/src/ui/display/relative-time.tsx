import type { ReactNode } from "react";
import { formatDateTime, formatRelativeTime } from "../format.ts";

interface RelativeTimeProps {
  at: string | null | undefined;
  /** What stands there without a readable time. */
  fallback?: ReactNode;
  className?: string;
}

/** "3 hours ago", with the date and time as its tooltip. */
export function RelativeTime({ at, fallback = null, className }: RelativeTimeProps) {
  const age = formatRelativeTime(at);
  if (!at || !age) return fallback;
  return (
    <time dateTime={at} title={formatDateTime(at) ?? undefined} className={className}>
      {age}
    </time>
  );
}
