/*
 * Renders the search form and hands the submitted text and type to `onLookUp`, without deciding
 * what they mean. The typed values live in local state, which starts from `search`. Submitting
 * tidies the text and selects it but leaves the field in place, so scans can follow one another
 * without a click.
 */
import { Search } from "lucide-react";
import { type FormEvent, useId, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { PRODUCT_SEARCH_LIMIT } from "#core/api/limits.ts";
import type { ProductIdType } from "#core/api/records/research.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { NativeSelect, SelectOptions } from "#ui/controls/native-select.tsx";
import { toSelectOptions } from "#ui/controls/select-options.ts";
import { collapseSpaces } from "#ui/controls/typed-text.ts";
import { FormField } from "#ui/form/form-field.tsx";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { useBarcodeScanner } from "#ui/keyboard/use-barcode-scanner.ts";
import { useInitialFocus } from "#ui/keyboard/use-initial-focus.ts";
import { Panel } from "#ui/page/panel.tsx";
import { ID_TYPE_LABELS, type ProductSearch } from "./lookup.ts";

interface LookupPanelProps {
  search: ProductSearch;
  /**
   * Receives the text as it was typed, so the handler has to tidy and check it.
   */
  onLookUp: (text: string, idType: ProductIdType) => void;
}

/** Accepts an ASIN, a barcode or keywords, typed or scanned. */
export function LookupPanel({ search, onLookUp }: LookupPanelProps) {
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  // `search` only sets the initial values. To show another search in the fields, the parent has to
  // mount the panel again with a new `key`.
  const [text, setText] = useState(search.q);
  const [idType, setIdType] = useState(search.idType);

  useInitialFocus(field);
  // Passed as a function, because the ref is still null during the first render.
  useBarcodeScanner(() => field.current);

  function submit(event: FormEvent): void {
    event.preventDefault();
    // Writes the tidied text to the field at once, for example "desk  lamp" as "desk lamp".
    // Without `flushSync`, React would change the value after the selection below, and the
    // selection could be lost.
    flushSync(() => setText(collapseSpaces(text)));
    // Select the text, so the next scan replaces it.
    field.current?.select();
    // `text` is still the value from this render, with its original spaces. `parseSearchText`
    // collapses them again.
    onLookUp(text, idType);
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
            value={text}
            onChange={(event) => setText(event.target.value)}
            {...PAGE_SEARCH_MARK}
          />
        </FormField>
        <FormField label="Search as" htmlFor={`${id}-type`} className="w-48">
          <NativeSelect
            id={`${id}-type`}
            value={idType}
            onChange={(event) => setIdType(event.target.value as ProductIdType)}
          >
            <SelectOptions options={toSelectOptions(ID_TYPE_LABELS)} />
          </NativeSelect>
        </FormField>
        <Button type="submit" variant="primary" disabled={!text.trim()} className="h-field">
          <Search aria-hidden="true" />
          Search
        </Button>
      </form>
    </Panel>
  );
}
