/*
 * Asks users for their name in a small form above the dashboard tiles, for as long as the prompt's
 * hook reports it as open. A submit first checks the typed name locally and only then sends it.
 * Problems from either step end up in the same error state, which is shown at the field and
 * cleared by typing.
 */
import { X } from "lucide-react";
import { type FormEvent, useId, useState } from "react";
import { toast } from "sonner";
import { displayNameError } from "#core/session/display-name.ts";
import { useUpdateDisplayName } from "#core/session/use-display-name.ts";
import { useNamePrompt } from "#core/session/use-name-prompt.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FormField, fieldA11yProps } from "#ui/form/form-field.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Surface } from "#ui/page/surface.tsx";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";

export function NamePrompt() {
  const id = useId();
  const { open, dismiss } = useNamePrompt();
  // Turns off the hook's own error message, because onError below shows the failure at the field.
  const save = useWrite({ send: useUpdateDisplayName(), errorMessage: false });
  const [typedName, setTypedName] = useState("");
  const [errorMessage, setErrorMessage] = useState<string>();
  // Must stay below the hooks: React needs the same hooks to run in the same order on each render,
  // whether the prompt is open or not.
  if (!open) return null;

  function handleSubmit(event: FormEvent) {
    event.preventDefault();
    const problem = displayNameError(typedName) ?? undefined;
    // Set before the early return, so a valid name also removes the message of the attempt before.
    setErrorMessage(problem);
    // Ignores a further submit while a save is running, so one name isn't sent twice.
    if (problem || save.pending) return;
    // The toast uses the name that the save returns, not the typed text: "Ada Byron" gives
    // "Thanks, Ada.", and an empty name gives "Name saved."
    save.run(typedName, {
      onSuccess: (name) => toast.success(name ? `Thanks, ${name.split(" ")[0]}.` : "Name saved."),
      onError: (error) => setErrorMessage(getServiceMessage(error, "Couldn't save your name. Try again.")),
    });
  }

  return (
    <Surface
      aria-labelledby={`${id}-title`}
      data-testid="name-prompt"
      padding="none"
      className="flex flex-wrap items-start justify-between gap-x-6 gap-y-3 p-4 aura:px-5"
    >
      <div>
        <h2 id={`${id}-title`} className="font-semibold text-subhead">
          What should we call you?
        </h2>
        <p className="text-ink-3 text-label">
          Your name appears in greetings and to people in your workspaces.
        </p>
      </div>
      <form noValidate onSubmit={handleSubmit} className="flex items-start gap-2">
        <FormField label="Your name" hideLabel htmlFor={id} error={errorMessage} className="w-56">
          <Input
            {...fieldA11yProps(id, errorMessage)}
            placeholder="Your name"
            autoComplete="name"
            maxLength={100}
            value={typedName}
            onChange={(event) => {
              setTypedName(event.target.value);
              setErrorMessage(undefined);
            }}
          />
        </FormField>
        <Button type="submit" loading={save.pending} disabled={save.pending}>
          Save
        </Button>
        <Button
          type="button"
          variant="ghost"
          size="icon"
          aria-label="Not now"
          title="Not now"
          onClick={dismiss}
        >
          <X aria-hidden="true" />
        </Button>
      </form>
    </Surface>
  );
}
