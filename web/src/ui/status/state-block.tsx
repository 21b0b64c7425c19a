import type { ReactNode } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { type CalloutTone, getTintedBoxClasses } from "./callout.tsx";

interface StateBlockProps {
  title: ReactNode;
  children?: ReactNode;
  actions?: ReactNode;
  tone?: "neutral" | "warning" | "danger" | "beacon";
  role?: "status" | "alert";
  className?: string;
}

const BOX_TONE: Record<"warning" | "danger" | "beacon", CalloutTone> = {
  warning: "caution",
  danger: "down",
  beacon: "info",
};

/**
 * The common layout of notices that replace missing data. Neutral notices have no box, and all others have a tinted
 * one.
 */
export function StateBlock({ title, children, actions, tone = "neutral", role, className }: StateBlockProps) {
  const isPlain = tone === "neutral";
  return (
    <div
      role={role}
      data-slot={isPlain ? "empty-state" : "state-block"}
      data-tone={tone}
      className={mergeClasses(
        "grid justify-items-start gap-1 text-left text-copy",
        // In a panel whose content reaches the edges, align with the panel's title.
        "[[data-flush]>&]:mx-panel [[data-flush]>&]:mb-panel",
        isPlain ? "max-w-[560px]" : getTintedBoxClasses(BOX_TONE[tone]),
        className,
      )}
    >
      <p className={mergeClasses("font-semibold text-ink", isPlain && "text-subhead")}>{title}</p>
      {children && <div className="max-w-[72ch] text-ink-2">{children}</div>}
      {actions && <div className="mt-2 flex flex-wrap items-center gap-2 empty:hidden">{actions}</div>}
    </div>
  );
}
