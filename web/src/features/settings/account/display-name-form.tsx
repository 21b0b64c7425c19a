import { z } from "zod";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { displayNameError } from "#core/session/display-name.ts";
import { useDisplayName, useUpdateDisplayName } from "#core/session/use-display-name.ts";
import { singleSpaced } from "#ui/controls/typed-text.ts";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { failureText } from "#ui/status/failure-toasts.ts";
import { MissingMe } from "../missing-me.tsx";

const schema = z.object({
  display_name: z.string().superRefine((text, issues) => {
    const message = displayNameError(text);
    if (message) issues.addIssue(message);
  }),
});

export function DisplayNameForm() {
  const { me } = useAuth();
  const { name, firstName } = useDisplayName();
  const update = useUpdateDisplayName();
  const current = name ?? "";
  const form = useForm({
    unsaved: "your name",
    schema,
    defaults: { display_name: current },
    send: ({ display_name }) => update(display_name),
    saved: (name) => ({ display_name: singleSpaced(name ?? "") }),
    says: "Name saved",
    fails: false,
    onError(error): void {
      form.setError("display_name", { message: failureText(error, "Couldn't save your name. Try again.") });
    },
  });
  if (!me) return <MissingMe thing="your name" rows={1} />;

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
        disabled={singleSpaced(form.watch("display_name")) === current}
      >
        {form.saving ? "Saving…" : "Save name"}
      </SubmitButton>
    </Form>
  );
}
