import { useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { after } from "#core/api/after.ts";
import { isRecord, textOf } from "#core/api/api-error.ts";
import { MINUTE_MS } from "#ui/durations.ts";
import { eachMinute } from "#ui/hooks/use-age.ts";
import { refresh } from "#ui/hooks/use-write.ts";

/** The service's day may begin a little later than this computer's clock says. */
const dayIn = (zone: string, moment: number) =>
  new Date(moment - MINUTE_MS).toLocaleDateString("sv", { timeZone: zone });

/** Whether the marketplace's day has changed since an answer that names its time zone. */
export function isOfPastDay(answer: unknown, readAt: number): boolean {
  if (!isRecord(answer)) return false;
  const { timezone, provenance } = answer;
  const zone = textOf(timezone) || (isRecord(provenance) && textOf(provenance.timezone));
  try {
    return Boolean(zone) && dayIn(`${zone}`, readAt) !== dayIn(`${zone}`, Date.now());
  } catch {
    // No zone that this computer knows.
    return false;
  }
}

/** "Today" and "Last 7 days" mean other days once the marketplace's day changes, so all figures are read anew. */
export function useDayChange(): void {
  const cache = useQueryClient();
  useEffect(
    () =>
      eachMinute(() => {
        const answers = after.money.flatMap((queryKey) => cache.getQueryCache().findAll({ queryKey }));
        if (answers.some(({ state }) => !state.isInvalidated && isOfPastDay(state.data, state.dataUpdatedAt)))
          void refresh(cache, after.money);
      }),
    [cache],
  );
}
