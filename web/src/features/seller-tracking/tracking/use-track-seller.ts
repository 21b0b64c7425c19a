import { useState } from "react";
import { toast } from "sonner";
import { affectedBy, endpoints } from "#core/api/endpoints.ts";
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
export interface ParseState {
  input: string;
  result?: ParsedSellerInput;
  error?: string;
}

export function useTrackSeller() {
  const [isOpen, setOpen] = useState(false);
  const [text, setText] = useState("");
  const [name, setName] = useState("");
  const [parseState, setParseState] = useState<ParseState>();
  const trackedSellers = useTrackedSellersByName({ enabled: isOpen }).data;
  const duplicate = findTrackedSeller(trackedSellers, parseState?.result);
  const input = text.trim();

  const parse = useWrite({ send: endpoints.parseCompetitor, errorMessage: false });
  const track = useWrite({
    send: endpoints.trackSeller,
    invalidates: affectedBy.trackedSeller,
    errorMessage: false,
    onSuccess: (seller) =>
      toast.success(`Tracking ${seller.display_name || seller.seller_id}`, {
        description: "Its first check records a baseline; changes after that are alerted.",
      }),
  });

  function parseInput() {
    if (!input) return;
    // Keep the previous result while the same text is parsed again, so that the link to the seller stays clickable.
    setParseState((current) => ({ input, result: current?.result }));
    const finishParsing = (outcome: Omit<ParseState, "input">) =>
      setParseState((current) => (current?.input === input ? { input, ...outcome } : current));
    parse.runAsync(input).then(
      (result) => finishParsing({ result }),
      (error) => finishParsing({ error: trackErrorText(error) }),
    );
  }

  function changeText(newText: string) {
    setText(newText);
    setParseState(undefined);
    track.reset();
  }

  function closeAndClear() {
    setOpen(false);
    setName("");
    changeText("");
  }

  /** Closes the dialog, unless the user has since typed another seller. */
  const closeIfUnchanged = useLatestCallback((sentInput: string) => {
    if (input === sentInput) closeAndClear();
  });

  /** Finds out which seller is already tracked, so that the dialog can link to it. */
  const parseIfAlreadyTracked = useLatestCallback((error: unknown) => {
    if (isAlreadyTrackedError(error) && !parseState?.result) parseInput();
  });

  const canSubmit = input !== "" && !duplicate && !track.pending;
  function submit() {
    if (!canSubmit) return;
    track.run(
      { input, display_name: blankToNull(name) },
      { onSuccess: () => closeIfUnchanged(input), onError: parseIfAlreadyTracked },
    );
  }

  function getErrorMessage() {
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
    changeText,
    name,
    setName,
    parseInput,
    parseState,
    isParsing: parseState !== undefined && parse.pendingInputs.includes(parseState.input),
    duplicate,
    canSubmit,
    submit,
    isTracking: track.pending,
    errorMessage: getErrorMessage(),
  };
}

export type TrackSellerForm = ReturnType<typeof useTrackSeller>;
