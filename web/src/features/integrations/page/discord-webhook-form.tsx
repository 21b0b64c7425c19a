/*
 * Lets a workspace admin save, replace or remove the Discord webhook, and shows other users a note
 * instead. The saved URL isn't read back: after a save, the form masks the URL that was just
 * submitted and keeps the mask in local state. The `isSaved` prop tells whether a webhook exists
 * at all, and both writes invalidate the integrations query.
 */
import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { Button } from "#ui/controls/button.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { DISCORD_WEBHOOK_PREFIXES, discordWebhookSchema, maskDiscordWebhook } from "../discord-webhook.ts";
import { OwnerOrAdminNote, useIsWorkspaceAdmin } from "./owner-or-admin.tsx";

const EMPTY_VALUES = { webhook_url: "" };

/**
 * The hook is called inside the JSX condition, but it runs on every render, so the order of hooks
 * stays the same.
 */
export const DiscordWebhookBlock = ({ isSaved }: { isSaved: boolean }) => (
  <div id="discord" className="max-w-2xl border-line aura:rounded-card aura:border aura:bg-panel aura:p-4">
    {useIsWorkspaceAdmin() ? (
      <DiscordWebhookForm isSaved={isSaved} />
    ) : (
      <OwnerOrAdminNote action="set the Discord webhook" />
    )}
  </div>
);

function DiscordWebhookForm({ isSaved }: { isSaved: boolean }) {
  // Lost when the form unmounts. After reopening, a saved webhook is described by the general
  // sentence instead of its mask.
  const [maskedUrl, setMaskedUrl] = useState<string>();
  // The value of `isSaved` at the last change, kept to notice the next one during rendering.
  const [wasSaved, setWasSaved] = useState(isSaved);
  // Clear the masked URL if the webhook was removed elsewhere: by disconnecting Discord, or by a colleague.
  if (isSaved !== wasSaved) {
    // Setting state while rendering makes React render again at once. Without this update the
    // condition would stay true and the renders would loop.
    setWasSaved(isSaved);
    // A change to true keeps the mask, because `onSuccess` may have set it before the refetched
    // `isSaved` arrives.
    if (!isSaved) setMaskedUrl(undefined);
  }

  const form = useForm({
    unsavedName: "the Discord webhook",
    schema: discordWebhookSchema,
    defaults: EMPTY_VALUES,
    send: ({ webhook_url }) => endpoints.putDiscord(webhook_url),
    // Empties the field after a save, so the full URL doesn't stay on screen.
    getNextValues: () => EMPTY_VALUES,
    invalidates: [qk.integrations],
    successMessage: "Discord webhook saved",
    // The mask comes from the submitted values; the answer is ignored.
    onSuccess: (_, { webhook_url }) => setMaskedUrl(maskDiscordWebhook(webhook_url)),
  });
  // The button isn't tied to `isSaved`, so a removal can find nothing to remove. That case gets
  // its own message.
  const remove = useWrite({
    send: () => endpoints.revokeIntegration("discord"),
    invalidates: [qk.integrations],
    successMessage: "Discord webhook removed",
    errorMessage: (error) =>
      isApiError(error) && error.kind === "not_found"
        ? "No Discord webhook is saved."
        : getServiceMessage(error, "Couldn't remove the webhook"),
    // Clears the mask without waiting for `isSaved` to change.
    onSuccess: () => setMaskedUrl(undefined),
  });

  return (
    <Form form={form} aria-label="Discord webhook" className="grid gap-3">
      <TextField
        form={form}
        name="webhook_url"
        id="discord-url"
        type="url"
        spellCheck={false}
        label="Webhook URL"
        placeholder={`${DISCORD_WEBHOOK_PREFIXES[0]}…`}
        hint="Discord → Channel settings → Integrations → Webhooks → Copy URL. Stored encrypted; it's never shown again in full."
      />
      <p role="status" className="empty:absolute">
        {maskedUrl
          ? `Saved: ${maskedUrl}`
          : isSaved && "A webhook is saved for this workspace. Paste a new URL to replace it."}
      </p>
      <p className="text-ink-3 text-label">
        Only alerts with Discord selected are posted. Select it in each of your{" "}
        <TextLink href="/alerts">alert rules</TextLink>. Keepa alerts can't post to Discord.
      </p>
      <div className="flex flex-wrap gap-2">
        <SubmitButton form={form} size="sm">
          Save webhook
        </SubmitButton>
        <Button
          type="button"
          size="sm"
          variant="plain"
          disabled={remove.pending}
          onClick={() => remove.run()}
        >
          Remove saved webhook
        </Button>
      </div>
    </Form>
  );
}
