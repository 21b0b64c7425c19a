import { Search } from "lucide-react";
import { type FormEvent, useId, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { ProductIdType } from "#core/api/records/research.ts";
import { Button } from "#ui/controls/button.tsx";
import { choicesFrom } from "#ui/controls/choices.ts";
import { Input } from "#ui/controls/input.tsx";
import { NativeSelect, Options } from "#ui/controls/native-select.tsx";
import { singleSpaced } from "#ui/controls/typed-text.ts";
import { FormField } from "#ui/form/form-field.tsx";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { useArrivalFocus } from "#ui/keyboard/use-arrival-focus.ts";
import { useScans } from "#ui/keyboard/use-scans.ts";
import { PRODUCT_SEARCH_LIMIT } from "#ui/limits.ts";
import { Panel } from "#ui/page/panel.tsx";
import { ID_TYPES, type ProductSearch } from "./lookup.ts";

interface LookupPanelProps {
  search: ProductSearch;
  onLookUp: (typed: string, idType: ProductIdType) => void;
}

/** Accepts an ASIN, a barcode or keywords, typed or scanned. */
export function LookupPanel({ search, onLookUp }: LookupPanelProps) {
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState(search.q);
  const [idType, setIdType] = useState(search.idType);

  useArrivalFocus(field);
  useScans(() => field.current);

  function submit(event: FormEvent): void {
    event.preventDefault();
    flushSync(() => setTyped(singleSpaced(typed)));
    // Select the text, so the next scan replaces it.
    field.current?.select();
    onLookUp(typed, idType);
  }

  return (
    <Panel
      title="Look up a product"
      description="Paste an ASIN to open it, or search by barcode or keywords."
    >
      <form role="search" onSubmit={submit} className="flex flex-wrap items-end gap-3">
        <FormField
          label="ASIN, UPC, EAN, ISBN or keyword"
          htmlFor={`${id}-text`}
          className="flex-[1_1_18rem]"
        >
          <Input
            ref={field}
            id={`${id}-text`}
            type="text"
            maxLength={PRODUCT_SEARCH_LIMIT}
            autoComplete="off"
            spellCheck={false}
            placeholder="e.g. B0SB000001, 008600000017 or water bottle"
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
            {...PAGE_SEARCH_MARK}
          />
        </FormField>
        <FormField label="Search as" htmlFor={`${id}-type`} className="w-48">
          <NativeSelect
            id={`${id}-type`}
            value={idType}
            onChange={(event) => setIdType(event.target.value as ProductIdType)}
          >
            <Options of={choicesFrom(ID_TYPES)} />
          </NativeSelect>
        </FormField>
        <Button type="submit" variant="primary" disabled={!typed.trim()} className="h-field">
          <Search aria-hidden="true" />
          Search
        </Button>
      </form>
    </Panel>
  );
}
