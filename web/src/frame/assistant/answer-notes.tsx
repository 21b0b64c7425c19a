/*
 * Renders the notes that go with an assistant's answer, and the notice that replaces the
 * conversation's error when the user's role has no access. The three notes that take a list render
 * nothing when no entry is left to show, so a caller can place them without checking the data
 * first. Two of them filter their list before that check. The role notice takes no data and has
 * fixed text.
 */
import { TriangleAlert } from "lucide-react";
import type { NotSharedItem } from "#core/api/records/assistant.ts";
import { Link } from "#ui/controls/link.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { filterSafeLinks } from "./evidence.ts";

/**
 * Shared by the figures warning, the not-shared note and the role notice. The policy notes have
 * their own card style instead.
 */
const CAUTION_STYLE = "border-warning/70 border-l-2 py-0.5 pl-3 text-copy text-ink-2";
const TITLE_STYLE = "font-medium text-ink";

interface UngroundedFiguresWarningProps {
  numbers: readonly string[] | null | undefined;
  className?: string;
}

/**
 * A missing list gives undefined and an empty one gives 0, so both end in null. The numbers are
 * shown as received: ["12%", "40"] becomes "12%, 40".
 */
export const UngroundedFiguresWarning = ({ numbers, className }: UngroundedFiguresWarningProps) =>
  numbers?.length ? (
    <p role="note" className={mergeClasses(CAUTION_STYLE, className)}>
      <span className={TITLE_STYLE}>Double-check these figures.</span> These numbers weren't found in Zanquill
      data: <span className="text-ink">{numbers.join(", ")}</span>
    </p>
  ) : null;

interface AssistantPolicyNotesProps {
  notes: readonly (string | null | undefined)[];
  className?: string;
}

export function AssistantPolicyNotes({ notes, className }: AssistantPolicyNotesProps) {
  // Drops null, undefined and blank notes, since "  " trims to an empty string. The trim only
  // decides what stays; a note that is kept is shown with its original spacing. One remaining note
  // becomes a paragraph, and two or more become a list.
  const visibleNotes = notes.filter((note) => note?.trim());
  if (!visibleNotes.length) return null;
  return (
    <div
      className={mergeClasses(
        "rounded-card px-panel py-2.5 text-ink-2 text-label inset-ring inset-ring-line",
        className,
      )}
    >
      <h4 className="sr-only">Data policy</h4>
      {visibleNotes.length === 1 ? <p>{visibleNotes[0]}</p> : <BulletList items={visibleNotes} />}
    </div>
  );
}

interface NotSharedNoteProps {
  items: readonly NotSharedItem[] | null | undefined;
  className?: string;
}

export function NotSharedNote({ items, className }: NotSharedNoteProps) {
  const safeItems = filterSafeLinks(items);
  // Tests the filtered list and not `items`, so the title and the closing sentence never appear
  // without an entry between them.
  if (!safeItems.length) return null;
  // The key joins the text and the link, so entries with the same wording but different links stay
  // distinct.
  return (
    <div role="note" className={mergeClasses(CAUTION_STYLE, "grid gap-0.5", className)}>
      <p className={TITLE_STYLE}>Not shared with the AI</p>
      {safeItems.map(({ what, href, label }) => (
        <p key={`${what} ${href}`}>
          {what}: shown on{" "}
          <Link href={href} className="text-accent-text underline decoration-current/40 underline-offset-3">
            {label}
          </Link>
        </p>
      ))}
      <p className="text-ink-3 text-label">
        Amazon data isn't sent to the AI until the workspace owner turns it on after counsel review.
      </p>
    </div>
  );
}

/** Shown instead of an answer if the user's role can't use the assistant. */
export const AssistantRoleNotice = ({ className }: { className?: string }) => (
  <div role="alert" className={mergeClasses(CAUTION_STYLE, "flex gap-2.5", className)}>
    <TriangleAlert aria-hidden="true" className="mt-0.5 size-4 shrink-0 text-warning" />
    <div className="grid gap-0.5">
      <p className={TITLE_STYLE}>The assistant isn't available for your role</p>
      <p>
        Viewers can browse everything in Zanquill, but the AI assistant needs the Analyst role or higher. Ask
        an owner or admin of your organization to change your role.
      </p>
    </div>
  </div>
);
