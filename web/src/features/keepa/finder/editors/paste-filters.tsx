/*
 * Turns a pasted filter list into a finder selection, with a preview in between. The text is sent
 * to the API, the response is kept in `parsedFilters` and shown, and `onApply` receives the
 * selection when the user confirms it. Editing the text discards the response. Text and response
 * live outside the popover's content, so they survive closing and reopening it.
 */
import { ClipboardPaste } from "lucide-react";
import { Fragment, useState } from "react";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaFinderQuery, KeepaParsedFilters } from "#core/api/records/keepa.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import {
  Popover,
  PopoverContent,
  PopoverDescription,
  PopoverHeader,
  PopoverTitle,
  PopoverTrigger,
} from "#ui/overlay/popover.tsx";

const TITLE = "Paste Keepa filters";

export function PasteKeepaFilters({ onApply }: { onApply: (query: KeepaFinderQuery) => void }) {
  const [isOpen, setOpen] = useState(false);
  const [text, setText] = useState("");
  const [parsedFilters, setParsedFilters] = useState<KeepaParsedFilters>();
  // Started by the button below, which is disabled during a request and while the trimmed text has
  // fewer than three characters: “ab ” counts as two. The text is sent untrimmed, so `sentText`
  // can be compared with the state directly.
  const parse = useWrite({
    send: keepaApi.parseFilters,
    errorMessage: keepaErrorText,
    // Ignore the result if the user has edited the text in the meantime.
    onSuccess: (response, sentText) => sentText === text && setParsedFilters(response),
  });
  // One error is enough to withhold the selection. Before a response, `undefined === 0` is false
  // as well, so the button needs no separate check. With an empty error list, this is the
  // selection itself, ready for `onApply`.
  const validSelection = parsedFilters?.errors.length === 0 && parsedFilters.selection;

  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <Button size="sm">
          <ClipboardPaste aria-hidden="true" />
          {TITLE}
        </Button>
      </PopoverTrigger>
      <PopoverContent
        align="end"
        aria-label={TITLE}
        className="flex max-h-(--radix-popover-content-available-height) w-[min(30rem,100vw-2rem)] flex-col items-start gap-3 overflow-y-auto"
      >
        <PopoverHeader>
          <PopoverTitle>{TITLE}</PopoverTitle>
          <PopoverDescription>
            Copy the filter list from Keepa's Product Finder page. Read by fixed rules, not AI; nothing runs
            and no tokens are used until Run.
          </PopoverDescription>
        </PopoverHeader>
        <Textarea
          rows={4}
          aria-label="Keepa filter list"
          placeholder={"Buy Box $\nCurrent\n≥ 10"}
          className="shrink-0"
          value={text}
          onChange={({ target }) => {
            setText(target.value);
            // The response describes the earlier text. If it stayed, “Use these” could apply
            // filters that differ from what the box now shows.
            setParsedFilters(undefined);
          }}
        />
        <Button
          size="sm"
          disabled={parse.pending || text.trim().length < 3}
          loading={parse.pending}
          onClick={() => parse.run(text)}
        >
          Read filters
        </Button>
        {parsedFilters && (
          <div
            role="status"
            className="grid w-full justify-items-start gap-2 border-rule border-t pt-3 text-label"
          >
            <ParsedFilters {...parsedFilters} />
            {validSelection && (
              <Button
                size="sm"
                variant="primary"
                onClick={() => {
                  // Passes on the parsed selection, not the text. Closing the popover keeps both,
                  // so the same preview is there when it's opened again.
                  onApply(validSelection);
                  setOpen(false);
                }}
              >
                Use these
              </Button>
            )}
          </div>
        )}
      </PopoverContent>
    </Popover>
  );
}

/**
 * Each part is shown independently of the others, so errors can appear next to filters that were
 * understood. The estimate is tested by type rather than by truthiness, so an estimate of 0 is
 * still shown. Errors get the negative color only if the text was recognized as a filter list.
 */
const ParsedFilters = ({
  recognized,
  token_estimate,
  interpretation,
  approximations,
  errors,
}: KeepaParsedFilters) => (
  <>
    {recognized && (
      <p className="font-semibold text-control">
        Product Finder filters{" "}
        {typeof token_estimate === "number" && (
          <span className="ml-1 font-normal text-ink-3">about {formatInteger(token_estimate)} tokens</span>
        )}
      </p>
    )}
    {interpretation.length > 0 && (
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
        {interpretation.map(({ label, value }) => (
          <Fragment key={`${label} ${value}`}>
            <dt className="text-ink-3">{label}</dt>
            <dd>{value}</dd>
          </Fragment>
        ))}
      </dl>
    )}
    {approximations.map((text) => (
      <p key={text} className="text-warning">
        Approximation: {text}
      </p>
    ))}
    {errors.map((text) => (
      <p key={text} className={recognized ? "text-negative" : "text-ink-2"}>
        {text}
      </p>
    ))}
  </>
);
