/*
 * Signs in to demo mode with a name and an email, which are filled in beforehand so that one click
 * is enough. Submitting reads the form, signs in and then opens the requested page, while
 * useAttempt supplies the busy state and the error.
 */
import type { FormEvent } from "react";
import { useAppRouter } from "#core/page/router-hooks.ts";
import { DEMO_ACCOUNT } from "#core/session/demo-account.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { AuthNotice } from "./auth-notice.tsx";
import { FailureNotice, LargeInput, MainButton, SmallPrint } from "./parts.tsx";
import { useAttempt } from "./use-attempt.ts";

export const DemoNotice = () => (
  <AuthNotice tone="warning" title="Demo mode">
    You get your own workspace with no Amazon data. To look around, open the{" "}
    <strong className="font-medium text-ink">Demo Workspace</strong> from the first screen. Its sample data is
    labelled and never real.
  </AuthNotice>
);

/** Signs in as any user without a password. Only development services allow this. */
export function DemoSignIn({ next }: { next: string }) {
  const { signIn } = useAuth();
  const router = useAppRouter();
  const { isBusy, error, attempt } = useAttempt("Sign-in failed");

  function submit(event: FormEvent<HTMLFormElement>) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // The inputs are uncontrolled, so their values are read here by their name attributes. React
    // only guarantees currentTarget during the event, so it is read before any asynchronous work.
    const formData = new FormData(event.currentTarget);
    // The navigation waits for signIn, so a failed sign-in stays on this page. Using replace keeps
    // the sign-in page out of the history, and the back button doesn't return to it.
    attempt(async () => {
      await signIn({ name: String(formData.get("name")), email: String(formData.get("email")) });
      router.replace(next);
    });
  }

  return (
    <form noValidate onSubmit={submit} className="grid gap-5">
      <DemoNotice />
      <Disclosure summary="Use a different demo name or email">
        <FormField label="Name" htmlFor="demo-name">
          <LargeInput id="demo-name" name="name" defaultValue={DEMO_ACCOUNT.name} />
        </FormField>
        <FormField label="Email" htmlFor="demo-email">
          <LargeInput id="demo-email" name="email" type="email" defaultValue={DEMO_ACCOUNT.email} />
        </FormField>
        <SmallPrint>Each email gets its own workspace.</SmallPrint>
      </Disclosure>
      <FailureNotice error={error} />
      <MainButton type="submit" isBusy={isBusy}>
        Continue in demo mode
      </MainButton>
    </form>
  );
}
