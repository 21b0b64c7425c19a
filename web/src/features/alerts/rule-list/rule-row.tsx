/** The row layout for product rules and the seller activity alert. */
import type { ComponentProps, ReactNode } from "react";
import { Switch } from "#ui/controls/switch.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { type RowActionSet, RowActions, RowButtons } from "#ui/table/row-actions.tsx";
import type { RowElementProps } from "#ui/table/rows-in-view.tsx";

const GRID_STYLE =
  "grid grid-cols-[2.25rem_minmax(0,1fr)_auto] gap-x-3 px-panel @xl/rules:grid-cols-[2.25rem_minmax(0,1fr)_9rem] @3xl/rules:grid-cols-[2.25rem_minmax(0,1fr)_9rem_5rem]";

/**
 * Hidden from screen readers, because the rows label their own controls, and hidden in narrow
 * lists, where the result moves below the text.
 */
export const RuleColumnHeaders = () => (
  <li aria-hidden="true" className={`${GRID_STYLE} ${LABEL_STYLE} pb-2 @max-xl/rules:hidden`}>
    <span>On</span>
    <span>Rule</span>
    <span>Last result</span>
  </li>
);

interface RuleRowProps {
  rowProps?: RowElementProps;
  name: string;
  enabled: boolean;
  /**
   * Limited to these three props because they are spread last onto the switch. `checked` and its
   * label therefore keep following `enabled` and `name`.
   */
  toggle: Pick<ComponentProps<typeof Switch>, "onCheckedChange" | "disabled" | "title">;
  editTitle: string;
  onEdit: () => void;
  /** Shown next to the rule's name while the rule is on. */
  status?: ReactNode;
  result: ReactNode;
  actions: RowActionSet;
  testId?: string;
  children: ReactNode;
}

/**
 * The buttons take no props and must stay inside `RowActions`, which receives the actions. In
 * wider lists they are transparent until the row is hovered or something in it has focus, so
 * keyboard users see them too. For a paused rule, "Paused" takes the place of `status`, and the
 * text becomes fainter.
 */
export const RuleRow = ({
  rowProps,
  name,
  enabled,
  toggle,
  editTitle,
  onEdit,
  status,
  result,
  actions,
  testId,
  children,
}: RuleRowProps) => (
  <RowActions actions={{ heading: name, ...actions }}>
    <li
      {...rowProps}
      data-testid={testId}
      className={`${GRID_STYLE} group/rule grid-rows-[auto_1fr] items-start gap-y-1 border-rule border-t py-3 text-label hover:bg-row-hover ${enabled ? "text-ink-2" : "text-ink-3"}`}
    >
      <Switch
        size="sm"
        className="sleek:mt-0.5"
        checked={enabled}
        aria-label={`${enabled ? "Pause" : "Enable"} rule ${name}`}
        {...toggle}
      />
      <div className="grid gap-1 @max-xl/rules:col-span-2 @xl/rules:row-span-2">
        <div className="flex flex-wrap items-baseline gap-x-2.5">
          <button
            type="button"
            title={editTitle}
            className={`wrap-anywhere rounded-tag text-left font-medium text-copy hover:underline ${enabled ? "text-ink" : ""}`}
            onClick={onEdit}
          >
            {name}
          </button>
          {enabled ? status : <StatusText tone="unknown">Paused</StatusText>}
        </div>
        {children}
      </div>
      <p className="pt-px @max-xl/rules:col-start-2">{result}</p>
      <div className="justify-self-end transition-opacity @xl/rules:@max-3xl/rules:col-start-3 @xl/rules:opacity-0 group-focus-within/rule:opacity-100! group-hover/rule:opacity-100!">
        <RowButtons />
      </div>
    </li>
  </RowActions>
);
