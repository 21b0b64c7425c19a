/*
 * Renders the form controls in the states a form goes through, such as empty, filled, invalid,
 * optional and disabled. Demo lays out the named specimens and leaves two of them to Fields and
 * Choices, which are components of their own because they hold React state. Only the price and the
 * "All rows" box are controlled by that state; the other controls start from a default value, or
 * none, and keep their own value. Nothing is submitted, so edits are gone once the section
 * unmounts.
 */
import { AlignCenter, AlignLeft, AlignRight } from "lucide-react";
import { useId, useState } from "react";
import { Checkbox } from "../controls/checkbox.tsx";
import { Input } from "../controls/input.tsx";
import { Label } from "../controls/label.tsx";
import { InstantSelect, NativeSelect } from "../controls/native-select.tsx";
import { Switch } from "../controls/switch.tsx";
import { Textarea } from "../controls/textarea.tsx";
import { ToggleGroup, ToggleGroupItem } from "../controls/toggle-group.tsx";
import { isInvalidNumber, NUMBER_OR_BLANK_MESSAGE } from "../controls/typed-number.ts";
import { FormField, fieldA11yProps } from "../form/form-field.tsx";
import { Specimen } from "./specimen.tsx";

/**
 * Pairs each control with a FormField through a shared id: the field gets it as htmlFor, the
 * control as id. The price input passes its id and error to fieldA11yProps instead, and spreads
 * the result before its own props. Change both sides of a pair together, or the label no longer
 * points at its control.
 */
function Fields() {
  // A prefix unique to this instance, so that short suffixes such as "name" or "price" can't clash
  // with ids elsewhere on the page, even if Fields is rendered twice.
  const id = useId();
  // The trailing letter is deliberate sample input: it puts text that isn't a number in the field
  // before anyone types. The state holds the raw string, so half-typed input such as "12."
  // survives a render.
  const [price, setPrice] = useState("12.5x");
  // Worked out again on each render instead of being stored, so the message can't disagree with
  // the text. Undefined means no error, and both the FormField and the input's props receive the
  // same value.
  const error = isInvalidNumber(price) ? NUMBER_OR_BLANK_MESSAGE : undefined;
  return (
    <div className="grid w-full max-w-2xl gap-5 sm:grid-cols-2">
      <FormField label="List name" htmlFor={`${id}name`} hint="Everyone in the workspace can see it.">
        <Input id={`${id}name`} placeholder="Spring restock" />
      </FormField>
      <FormField label="Highest price" htmlFor={`${id}price`} error={error} hint="In dollars.">
        <Input
          {...fieldA11yProps(`${id}price`, error)}
          inputMode="decimal"
          value={price}
          onChange={(event) => setPrice(event.target.value)}
        />
      </FormField>
      <FormField label="Marketplace" htmlFor={`${id}place`}>
        <NativeSelect id={`${id}place`} defaultValue="us">
          <option value="us">United States</option>
          <option value="de">Germany</option>
          <option value="jp">Japan</option>
        </NativeSelect>
      </FormField>
      <FormField label="Role" htmlFor={`${id}role`} hint="Saved as soon as you choose it.">
        <InstantSelect id={`${id}role`} defaultValue="viewer">
          <option value="admin">Admin</option>
          <option value="viewer">Viewer</option>
        </InstantSelect>
      </FormField>
      <FormField label="Cost sheet" htmlFor={`${id}file`} optional>
        <Input id={`${id}file`} type="file" />
      </FormField>
      <FormField label="Notes" htmlFor={`${id}notes`} optional className="sm:col-span-2">
        <Textarea id={`${id}notes`} placeholder="What a colleague should know" />
      </FormField>
    </div>
  );
}

/**
 * The boxes are independent samples. "All rows" doesn't follow the boxes below it, and ticking it
 * doesn't change them.
 */
function Choices() {
  // The union includes "indeterminate" so that the mixed state can be the starting value and the
  // setter can be handed to onCheckedChange directly.
  const [some, setSome] = useState<boolean | "indeterminate">("indeterminate");
  return (
    <>
      <Label>
        <Checkbox checked={some} onCheckedChange={setSome} /> All rows
      </Label>
      <Label>
        <Checkbox defaultChecked /> In stock
      </Label>
      <Label>
        <Checkbox /> Archived
      </Label>
      <Label>
        <Checkbox disabled /> Disabled
      </Label>
      <Label>
        <Checkbox aria-invalid /> Required
      </Label>
    </>
  );
}

/**
 * Density is set by a data-density attribute on a wrapper, not by a prop on Input. The "as const"
 * lists keep their literal types, which lets size accept "md" and "sm" without a cast. A single
 * toggle group takes one string as its default, while the multiple one takes an array.
 */
const Demo = () => (
  <>
    <Specimen name="Form fields">
      <Fields />
    </Specimen>
    <Specimen name="Density">
      {(["compact", "regular", "comfortable"] as const).map((density) => (
        <div key={density} data-density={density}>
          <Input aria-label={density} defaultValue={density} className="w-32" />
        </div>
      ))}
      <Input aria-label="Disabled" defaultValue="Disabled" disabled className="w-32" />
    </Specimen>
    <Specimen name="Checkbox">
      <Choices />
    </Specimen>
    <Specimen name="Switch">
      {(["md", "sm"] as const).map((size) => (
        <span key={size} className="flex items-center gap-3">
          <Switch size={size} aria-label="On" defaultChecked />
          <Switch size={size} aria-label="Off" />
          <Switch size={size} aria-label="Disabled" disabled />
        </span>
      ))}
    </Specimen>
    <Specimen name="Toggle group">
      <ToggleGroup type="single" defaultValue="30" aria-label="Days">
        {["7", "30", "90"].map((days) => (
          <ToggleGroupItem key={days} value={days}>
            {days} days
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
      <ToggleGroup type="single" defaultValue="left" aria-label="Alignment" variant="outline" spacing={0}>
        <ToggleGroupItem value="left" aria-label="Left">
          <AlignLeft />
        </ToggleGroupItem>
        <ToggleGroupItem value="center" aria-label="Center">
          <AlignCenter />
        </ToggleGroupItem>
        <ToggleGroupItem value="right" aria-label="Right">
          <AlignRight />
        </ToggleGroupItem>
      </ToggleGroup>
      <ToggleGroup type="multiple" defaultValue={["fba"]} aria-label="Sellers" variant="outline" size="sm">
        <ToggleGroupItem value="fba">FBA</ToggleGroupItem>
        <ToggleGroupItem value="fbm">FBM</ToggleGroupItem>
        <ToggleGroupItem value="brand" disabled>
          Brand
        </ToggleGroupItem>
      </ToggleGroup>
    </Specimen>
  </>
);

export default { title: "Forms", order: 20, Demo };
