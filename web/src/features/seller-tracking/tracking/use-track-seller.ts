import { useState } from "react";
import { toast } from "sonner";
import { after, endpoints } from "#core/api/endpoints.ts";
import type { ParsedSellerInput } from "#core/api/records/alerts.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { findTrackedSeller, isAlreadyTrackedError, trackErrorText } from "../tracked-sellers.ts";
import { useTrackedSellersByName } from "../use-tracked-sellers.ts";

/**
 * How the service interpreted the text in the seller field. There is neither a result nor an error while the request is
 * running.
 */
export interface Reading {
  input: string;
  result?: ParsedSellerInput;
  error?: string;
}

export function useTrackSeller() {
  const [isOpen, setOpen] = useState(false);
  const [text, setText] = useState("");
  const [name, setName] = useState("");
  const [reading, setReading] = useState<Reading>();
  const duplicate = findTrackedSeller(useTrackedSellersByName(isOpen).data, reading?.result);
  const input = text.trim();

  const parse = useWrite({ send: endpoints.parseCompetitor, fails: false });
  const track = useWrite({
    send: endpoints.trackSeller,
    refreshes: after.trackedSeller,
    fails: false,
    onSuccess: (seller) =>
      toast.success(`Tracking ${seller.display_name || seller.seller_id}`, {
        description: "Its first check records a baseline; changes after that are alerted.",
      }),
  });

  function read() {
    if (!input) return;
    // Keep the previous result while the same text is parsed again, so that the link to the seller stays clickable.
    setReading((now) => ({ input, result: now?.result }));
    const settle = (outcome: Omit<Reading, "input">) =>
      setReading((now) => (now?.input === input ? { input, ...outcome } : now));
    parse.runAsync(input).then(
      (result) => settle({ result }),
      (error) => settle({ error: trackErrorText(error) }),
    );
  }

  function type(typed: string) {
    setText(typed);
    setReading(undefined);
    track.reset();
  }

  function closeAndClear() {
    setOpen(false);
    setName("");
    type("");
  }

  /** Closes the dialog, unless the user has since typed another seller. */
  const finish = useLatestCallback((sent: string) => {
    if (input === sent) closeAndClear();
  });

  const nameDuplicate = useLatestCallback((error: unknown) => {
    if (isAlreadyTrackedError(error) && !reading?.result) read();
  });

  const canSubmit = input !== "" && !duplicate && !track.pending;
  function submit() {
    if (!canSubmit) return;
    track.run(
      { input, display_name: blankToNull(name) },
      { onSuccess: () => finish(input), onError: nameDuplicate },
    );
  }

  function failure() {
    if (!track.error) return null;
    if (!isAlreadyTrackedError(track.error)) return trackErrorText(track.error);
    return duplicate
      ? null
      : "You already track this seller. Someone may have added it from another device or tab.";
  }

  return {
    isOpen,
    setOpen,
    closeAndClear,
    text,
    type,
    name,
    setName,
    read,
    reading,
    isReading: reading !== undefined && parse.running.includes(reading.input),
    duplicate,
    canSubmit,
    submit,
    isTracking: track.pending,
    failure: failure(),
  };
}

export type TrackSellerForm = ReturnType<typeof useTrackSeller>;
