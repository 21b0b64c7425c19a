/*
 * Loads the watchlists of one plane and the existing rules, finds the list by its id and hands its
 * products to the rule form. A list that is absent or empty gets a message with a way to create a
 * single rule instead.
 */
import { useQuery } from "@tanstack/react-query";
import type { DataPlane } from "#core/api/endpoints.ts";
import { watchlistsQuery } from "#core/api/queries.ts";
import { TextLink } from "#ui/controls/text-link.tsx";
import { SheetBody } from "#ui/overlay/sheet.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { AlertRuleForm } from "../alert-rule-form.tsx";
import { MAX_RULES_AT_ONCE } from "../rule-form/rule-choices.ts";
import type { EditorCallbacks } from "../rule-list/alert-rule-editor-sheet.tsx";
import { useAlertRules } from "../use-alert-rules.ts";

interface WatchlistAlertRuleProps {
  id: string;
  plane: DataPlane;
  callbacks: EditorCallbacks;
  onCreate: () => void;
}

/** The form for creating a rule for each product in a watchlist. */
export function WatchlistAlertRule({ id, plane, callbacks, onCreate }: WatchlistAlertRuleProps) {
  const lists = useQuery(watchlistsQuery(plane));
  const rules = useAlertRules();
  // The form waits for the rules too, because they decide which products are already covered.
  if (lists.isLoading || rules.isLoading)
    return (
      <SheetBody>
        <LoadingBlock className="h-64" />
      </SheetBody>
    );

  // The id comes from the URL as text, so the list's id is turned into a string before comparing.
  const list = lists.data?.find((it) => String(it.id) === id);
  // Upper-casing comes before the Set, so "b01" and "B01" count as one product. Without a list the
  // result is an empty array.
  const asins = [...new Set(list?.items.map(({ asin }) => asin.toUpperCase()))];
  if (!list || asins.length === 0) {
    // The link drops the watchlist from the URL, and onCreate switches the drawer to a blank rule.
    return (
      <SheetBody>
        <p role="status" className="text-copy text-ink-2">
          {list ? `“${list.name}” has no products yet. ` : "Zanquill couldn't find that watchlist. "}
          Add products to it, or{" "}
          <TextLink href="/alerts" replace onClick={onCreate}>
            create a rule for one product
          </TextLink>
          .
        </p>
      </SheetBody>
    );
  }
  const label = `“${list.name}”`;
  return (
    <>
      {asins.length > MAX_RULES_AT_ONCE && (
        <Callout role="status" className="mx-5 mt-5 w-auto aura:mx-6">
          {label} has {asins.length} products; one action covers {MAX_RULES_AT_ONCE}. Repeat it for the rest.
        </Callout>
      )}
      <AlertRuleForm inDrawer productList={{ asins, label, plane, rules: rules.data ?? [] }} {...callbacks} />
    </>
  );
}
