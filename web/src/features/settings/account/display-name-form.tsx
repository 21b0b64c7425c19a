/*
 * Shows the form for changing the user's display name and sends it when it differs from the saved
 * one. Spaces are collapsed both when comparing and when taking over the saved value, so extra
 * spaces alone don't count as a change.
 */
import { z } from "zod";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { displayNameError } from "#core/session/display-name.ts";
import { useDisplayName, useUpdateDisplayName } from "#core/session/use-display-name.ts";
import { collapseSpaces } from "#ui/controls/typed-text.ts";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { UserRecordPlaceholder } from "../user-record-placeholder.tsx";

const schema = z.object({
  display_name: z.string().superRefine((text, issues) => {
    const message = displayNameError(text);
    if (message) issues.addIssue(message);
  }),
});

export function DisplayNameForm() {
  const { me } = useAuth();
  const { name, firstName } = useDisplayName();
  const updateName = useUpdateDisplayName();
  // A missing name becomes an empty string, which gives the field a text value and the comparison
  // below something to match.
  const savedName = name ?? "";
  const form = useForm({
    unsavedName: "your name",
    schema,
    defaults: { display_name: savedName },
    send: ({ display_name }) => updateName(display_name),
    // After saving, the field takes the cleaned name: "Nora  Berg" with two spaces becomes "Nora
    // Berg", which equals the saved name and disables the button again.
    toSavedValues: (newName) => ({ display_name: collapseSpaces(newName ?? "") }),
    successMessage: "Name saved",
    errorMessage: false,
    // Puts the failure at the field, which is why the form's own error message is turned off.
    // Typing clears it.
    onError(error): void {
      form.setError("display_name", {
        message: getServiceMessage(error, "Couldn't save your name. Try again."),
      });
    },
  });
  // This return must stay below the hooks, since React needs the same hook calls before and after
  // the user record arrives.
  if (!me) return <UserRecordPlaceholder dataName="your name" rows={1} />;

  return (
    <Form form={form} aria-label="Your name" className="grid max-w-md gap-3">
      <TextField
        form={form}
        name="display_name"
        label="Your name"
        hint="Shown in greetings, on your avatar and to people in your workspaces."
        autoComplete="name"
        maxLength={100}
        placeholder={firstName ?? "Your name"}
        onInput={() => form.clearErrors()}
      />
      <SubmitButton
        form={form}
        variant="secondary"
        size="sm"
        className="justify-self-start"
        disabled={collapseSpaces(form.watch("display_name")) === savedName}
      >
        {form.saving ? "Saving…" : "Save name"}
      </SubmitButton>
    </Form>
  );
}
