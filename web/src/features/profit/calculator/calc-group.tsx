/*
 * Draws a collapsible section of the calculator form, with its texts and starting state looked up
 * by group key. The header shows the number of invalid fields if there are any. Otherwise a closed
 * group shows a summary of its values, so they can be read without opening it.
 */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useId } from "react";
import { useWatch } from "react-hook-form";
import { type CalcForm, useErrorMessages } from "./calc-field.tsx";
import { CALC_GROUPS, type CalcGroupKey, groupErrorCount, groupSummary } from "./groups.ts";
import { useCollapsible } from "./use-collapsible.ts";

interface CalcGroupProps {
  group: CalcGroupKey;
  form: CalcForm;
  children: ReactNode;
}

export function CalcGroup({ group, form, children }: CalcGroupProps) {
  const { title, description, startsOpen } = CALC_GROUPS[group];
  const id = useId();
  const errorCount = groupErrorCount(group, useErrorMessages(form));
  // `compute` subscribes to the finished summary instead of all form values, so typing that leaves
  // the summary unchanged causes no render here.
  const summary = useWatch({ control: form.control, compute: (values) => groupSummary(group, values) });
  const [isOpen, toggle] = useCollapsible(startsOpen, errorCount > 0);
  // Closing the group removes its fields from the page. The error count and summary still work,
  // because they read the form and not the fields. The section is labelled by the title alone, so
  // its name doesn't change with the count or summary.
  return (
    <section aria-labelledby={id} className="border-rule not-first:border-t">
      <h2>
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={toggle}
          className="group flex w-full items-center gap-3 rounded-card px-panel py-3 text-left outline-focus focus-visible:outline-2 focus-visible:-outline-offset-2"
        >
          <span className="grid min-w-0 flex-1">
            <span className="flex items-baseline justify-between gap-3">
              <span id={id} className="shrink-0 font-semibold text-ink text-subhead">
                {title}
              </span>
              {errorCount > 0 ? (
                <span className="text-label text-negative">
                  {errorCount === 1 ? "1 field needs attention" : `${errorCount} fields need attention`}
                </span>
              ) : (
                !isOpen && <span className="truncate text-ink-3 text-label">{summary}</span>
              )}
            </span>
            {isOpen && <span className="text-pretty text-ink-3 text-label">{description}</span>}
          </span>
          <ChevronDown
            aria-hidden="true"
            className="size-4 shrink-0 text-ink-3 transition-[rotate,color] group-hover:text-ink group-aria-expanded:rotate-180"
          />
        </button>
      </h2>
      {isOpen && <div className="grid grid-cols-1 gap-4 px-panel pt-1 pb-5">{children}</div>}
    </section>
  );
}
