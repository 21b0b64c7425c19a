/*
 * Offers ready-made questions that the user can ask with one click. The questions are fixed data
 * in labelled groups; the page shows all of them, and the narrow panel shows a shortened list from
 * the same data. A click hands the question's text to onAsk, and the parent decides what to do
 * with it and when the buttons are disabled.
 */
import { ArrowUpRight } from "lucide-react";
import { BareButton } from "#ui/controls/bare-button.tsx";
import { Section } from "#ui/page/section.tsx";
import { Eyebrow, Surface } from "#ui/page/surface.tsx";

export interface SuggestedQuestionGroup {
  label: string;
  items: readonly string[];
}

/**
 * The order matters, because the panel shows only the first three questions of each group: six in
 * total, against ten on the page. Labels serve as React keys, as do the questions within a group,
 * so neither may repeat.
 */
export const SUGGESTED_QUESTIONS: readonly SuggestedQuestionGroup[] = [
  {
    label: "Products and leads",
    items: [
      "Which of my leads have the best ROI right now?",
      "Summarise my lead pipeline by status.",
      "What should I check before buying B0SB000001?",
      "Which approvals are still pending?",
    ],
  },
  {
    label: "Your workspace",
    items: [
      "How many of my shipments are still drafts?",
      "Which SKUs have I saved costs for?",
      "Do any of my listing submissions need attention?",
      "Summarise my review request campaigns.",
      "How many repriced listings are missing a min or max?",
      "Where do I see my profit for this month?",
    ],
  },
];

/** Returns all questions for the assistant's page, or a few from each group for the narrow panel. */
export const suggestedQuestionsFor = (isPage: boolean): readonly SuggestedQuestionGroup[] =>
  isPage
    ? SUGGESTED_QUESTIONS
    : SUGGESTED_QUESTIONS.map(({ label, items }) => ({ label, items: items.slice(0, 3) }));

interface SuggestedQuestionsProps {
  isPage: boolean;
  /**
   * Applies to every question at once, for times when the parent can't take a new one.
   */
  disabled: boolean;
  /**
   * Receives the question exactly as it is displayed, so rewording an entry also changes what is
   * asked.
   */
  onAsk: (question: string) => void;
}

export function SuggestedQuestions({ isPage, disabled, onAsk }: SuggestedQuestionsProps) {
  // Both layouts share this content and differ only in the grid and the number of questions. The
  // two columns depend on the width of the container, not of the window.
  const section = (
    <Section
      title="Try one of these"
      headingAs="h3"
      bodyClassName={isPage ? "grid gap-5 @2xl:grid-cols-2" : "grid gap-4"}
    >
      {suggestedQuestionsFor(isPage).map(({ label, items }) => (
        <div key={label}>
          <Eyebrow as="h4">{label}</Eyebrow>
          <ul className="mt-1 -mx-2">
            {items.map((question) => (
              <li key={question}>
                <BareButton
                  disabled={disabled}
                  onClick={() => onAsk(question)}
                  className="group/ask flex w-full items-baseline gap-2 rounded-ctl px-2 py-1.5 text-left text-copy text-ink-2 transition-colors hover:bg-hover hover:text-ink disabled:pointer-events-none disabled:opacity-50"
                >
                  <span className="min-w-0 flex-1">{question}</span>
                  <ArrowUpRight
                    aria-hidden="true"
                    className="size-3.5 shrink-0 self-center text-ink-3 transition-colors group-hover/ask:text-ink"
                  />
                </BareButton>
              </li>
            ))}
          </ul>
        </div>
      ))}
    </Section>
  );
  // Only the page puts the section on a surface of its own; the panel gets it bare.
  return isPage ? <Surface as="div">{section}</Surface> : section;
}
