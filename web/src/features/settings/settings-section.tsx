/*
 * Lays out the content of a settings page: a section is a titled surface with optional actions,
 * body and footer, and a row pairs a label with its control. Sections affect their neighbors
 * through CSS selectors on data attributes, not through props. The divider appears if another
 * group comes directly before the section on a shared sheet, and a section with a busy body puts
 * the `held-back` style on the sections, details and paragraphs after it. Renaming one of these
 * attributes would silently break that.
 */
import { type ReactNode, useId } from "react";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Surface } from "#ui/page/surface.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";

interface SettingsSectionProps {
  /** The target of links in the navigation. */
  id?: string;
  title: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
  /** Holds a form's save button. */
  footer?: ReactNode;
  /**
   * Colors the title. The value also ends up in `data-settings-group`, where the divider's
   * selector accepts either tone.
   */
  tone?: "default" | "danger";
  className?: string;
  /**
   * Styles the element around the children, while `className` styles the section's surface.
   */
  bodyClassName?: string;
  children?: ReactNode;
}

/** On a shared sheet, sections have no card, so a line separates them. */
export const SHEET_DIVIDER_STYLE =
  "border-rule [[data-settings-sheet]_[data-settings-group]+&]:border-t [[data-settings-sheet]_[data-settings-group]+&]:pt-7!";

export function SettingsSection({
  id,
  title,
  description,
  actions,
  footer,
  tone = "default",
  className,
  bodyClassName,
  children,
}: SettingsSectionProps) {
  // Called even if an `id` is passed, because hooks must run on every render.
  const generatedId = useId();
  // The surface takes its accessible name from this heading. With the `id` "targets" it is
  // "targets-heading"; without one, the generated ID keeps several headings on a page apart.
  const headingId = `${id ?? generatedId}-heading`;
  return (
    <Surface
      id={id}
      // Links to this section also focus it, so that the Tab key continues from here.
      tabIndex={id ? -1 : undefined}
      aria-labelledby={headingId}
      data-settings-group={tone}
      className={mergeClasses(
        "grid grid-cols-1 gap-4 outline-none [&:has([data-slot=section-body]>div[aria-busy=true])~:is(section,details,p)]:held-back",
        SHEET_DIVIDER_STYLE,
        className,
      )}
    >
      <div className="flex flex-wrap items-start justify-between gap-x-4 gap-y-2">
        <div className="min-w-0 flex-1 basis-60">
          <h2
            id={headingId}
            className={`font-semibold text-section ${tone === "danger" ? "text-negative" : "text-ink"}`}
          >
            {title}
          </h2>
          {description && <p className="mt-0.5 max-w-[72ch] text-copy text-ink-2">{description}</p>}
        </div>
        {actions && <div className="flex flex-wrap items-center gap-2">{actions}</div>}
      </div>
      {children && (
        <div data-slot="section-body" className={bodyClassName}>
          <RetryErrorBoundary>{children}</RetryErrorBoundary>
        </div>
      )}
      {footer && <div className="flex flex-wrap items-center justify-end gap-2">{footer}</div>}
    </Surface>
  );
}

interface SettingsRowProps {
  label: ReactNode;
  description?: ReactNode;
  /** The ID of the control that the label belongs to. */
  htmlFor?: string;
  /** Always puts the control below the label, even in a wide window. */
  stacked?: boolean;
  className?: string;
  children?: ReactNode;
}

/**
 * From the `sm` width up, label and control stand side by side unless `stacked` is set. The
 * label's column is 240px or 40% of the row, whichever is less: 200px in a row of 500px.
 */
export function SettingsRow({ label, description, htmlFor, stacked, className, children }: SettingsRowProps) {
  // A `label` element needs a control to refer to, so without `htmlFor` the text is a plain
  // paragraph.
  const LabelElement = htmlFor ? "label" : "p";
  return (
    <div
      data-slot="settings-row"
      className={mergeClasses(
        "grid grid-cols-1 items-start gap-x-6 gap-y-2 border-rule border-b py-(--row-space) [--row-space:--spacing(3.5)] first:pt-0 last:border-b-0 last:pb-0 aura:[--row-space:--spacing(4)]",
        !stacked && "sm:grid-cols-[min(240px,40%)_minmax(0,1fr)]",
        className,
      )}
    >
      <div className="grid gap-0.5">
        <LabelElement htmlFor={htmlFor} className="font-medium text-copy text-ink">
          {label}
        </LabelElement>
        {description && <p className="text-ink-3 text-label">{description}</p>}
      </div>
      <div className="text-copy">{children}</div>
    </div>
  );
}
