/*
 * Renders the form for one alert rule, or for a rule per product when the hook reports a
 * selection. useAlertRuleForm gets the options unchanged and returns the form state that the
 * fields, the submit button and the labels share. The compact flag drops the group titles and the
 * ASIN hint, while inDrawer moves the buttons into a sheet footer and turns on the initial focus.
 * Both layouts place the same buttons element, so its labels and disabling work alike in either.
 */
import { type ReactNode, useEffect } from "react";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { GROUP_TITLE } from "#ui/display/text-styles.ts";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { NumberField, TextField } from "#ui/form/text-fields.tsx";
import { SheetFooter } from "#ui/overlay/sheet.tsx";
import { describeSelection, MAX_NAME_LENGTH } from "./rule-form/rule-choices.ts";
import { ChannelsField, ConditionFields } from "./rule-form/rule-fields.tsx";
import { type AlertRuleFormOptions, useAlertRuleForm } from "./rule-form/use-alert-rule-form.ts";

/**
 * The order is the order of preference for the focus: an empty name comes before an empty ASIN,
 * which comes before an empty threshold.
 */
const TEXT_FIELDS = ["name", "asin", "threshold"] as const;

interface AlertRuleFormProps extends AlertRuleFormOptions {
  /** Whether to show a shorter form, for a sheet about one product. */
  compact?: boolean;
  /** Whether the form is in a sheet, with its buttons at the bottom. */
  inDrawer?: boolean;
}

/** Creates, edits or copies an alert rule, or creates one for each product in a list. */
export function AlertRuleForm({ compact = false, inDrawer = false, ...options }: AlertRuleFormProps) {
  // These four are read here only for layout and labels; the hook still receives the whole options
  // object, onDone included.
  const { rule, productList, defaultAsin, onDone } = options;
  const state = useAlertRuleForm(options);
  const { form, selection } = state;
  const { getValues, fieldElements } = form;
  // Values are read with getValues when the effect runs and aren't dependencies, so typing or
  // clearing a field doesn't by itself move the focus.
  useEffect(() => {
    // Focus the first empty field. If there is none, the sheet keeps its default focus.
    if (inDrawer) fieldElements.focusFirst(TEXT_FIELDS.filter((name) => getValues(name) === ""));
  }, [inDrawer, fieldElements, getValues]);
  // An undefined title makes FieldGroup leave out the heading but keep the fields and their
  // spacing.
  const getTitle = (title: string) => (compact ? undefined : title);
  let submitLabel = "Create rule";
  // An existing rule takes priority over a selection. Otherwise the label counts the selected
  // ASINs, since each of them gets its own rule.
  if (rule) submitLabel = "Save changes";
  else if (selection) submitLabel = `Create ${formatCount(selection.asins.length, "rule")}`;
  // Cancel needs an onDone to call, and also a rule, a compact form or a drawer; a full form for a
  // new rule outside a drawer has just the submit button. It has type "button" so that it can't
  // submit the form.
  const buttons = (
    <>
      {onDone && (rule || compact || inDrawer) && (
        <Button type="button" onClick={onDone}>
          Cancel
        </Button>
      )}
      <SubmitButton form={form} disabled={state.unavailableReason !== undefined}>
        {submitLabel}
      </SubmitButton>
    </>
  );

  return (
    <Form
      form={form}
      aria-label={rule ? "Edit alert rule" : "Create alert rule"}
      className="flex flex-1 flex-col"
    >
      <div className={`grid ${compact ? "gap-4" : "gap-6"} ${inDrawer ? "p-5 aura:p-6" : "pb-5"}`}>
        <FieldGroup title={getTitle("Rule")}>
          <TextField form={form} name="name" label="Rule name" maxLength={MAX_NAME_LENGTH} />
          {productList && selection ? (
            <p className="text-copy text-ink-2">
              {describeSelection(productList, selection)} Products added to the list later aren't included.
            </p>
          ) : (
            <TextField
              form={form}
              name="asin"
              label="Product (ASIN)"
              maxLength={10}
              readOnly={compact && Boolean(defaultAsin)}
              hint={compact ? undefined : "The product this rule watches."}
              className="[&_input]:uppercase"
            />
          )}
        </FieldGroup>
        <FieldGroup title={getTitle("Condition")}>
          <ConditionFields state={state} />
        </FieldGroup>
        <FieldGroup title={getTitle("Delivery")}>
          <ChannelsField state={state} compact={compact} />
          <NumberField
            form={form}
            name="cooldown_minutes"
            label="Quiet time (minutes)"
            inputMode="numeric"
            hint="The shortest time between two alerts from this rule."
            className="[&_input]:max-w-32"
          />
        </FieldGroup>
      </div>
      {inDrawer ? (
        <SheetFooter>{buttons}</SheetFooter>
      ) : (
        <div className="flex justify-end gap-2">{buttons}</div>
      )}
    </Form>
  );
}

/**
 * The heading's negative margin pulls the first field a little closer than the grid gap would.
 */
const FieldGroup = ({ title, children }: { title?: string; children: ReactNode }) => (
  <div className="grid gap-4">
    {title && <h3 className={`-mb-1 ${GROUP_TITLE}`}>{title}</h3>}
    {children}
  </div>
);
