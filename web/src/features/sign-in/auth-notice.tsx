/*
 * Draws a tinted message box for the sign-in pages, leaving out the title or the body when it is
 * empty.
 */
import type { ReactNode } from "react";
import { mergeClasses } from "#ui/merge-classes.ts";
import { type CalloutTone, getTintedBoxClasses } from "#ui/status/callout.tsx";

type Tone = "info" | "warning" | "danger";

/**
 * The record types demand an entry for each tone, so a new tone doesn't compile until both its box
 * and its title colour are chosen.
 */
const CALLOUT_TONES: Record<Tone, CalloutTone> = { info: "info", warning: "caution", danger: "down" };
const TITLE_CLASSES: Record<Tone, string> = {
  info: "text-ink",
  warning: "text-warning",
  danger: "text-negative",
};

interface AuthNoticeProps {
  tone: Tone;
  title?: string;
  children?: ReactNode;
  role?: "status" | "alert";
}

export const AuthNotice = ({ tone, title, children, role = "status" }: AuthNoticeProps) => (
  <div role={role} className={mergeClasses("grid gap-1 text-copy", getTintedBoxClasses(CALLOUT_TONES[tone]))}>
    {title && <p className={mergeClasses("font-semibold", TITLE_CLASSES[tone])}>{title}</p>}
    {children && <div className="text-ink-2">{children}</div>}
  </div>
);
