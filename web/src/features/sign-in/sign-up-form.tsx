/*
 * Collects a name and an email address, checks both, and starts sign-up in one of two ways. In dev
 * mode it signs in directly and then opens the return path; otherwise it stores the profile and
 * hands over to the browser's sign-up page. The inputs are uncontrolled and are read through refs
 * on submit, so the state here only holds the field errors, while `useAttempt` holds the busy flag
 * and the failure message.
 */
import { type FormEvent, useRef, useState } from "react";
import type { AuthConfig } from "#core/api/records/account.ts";
import { useAppRouter } from "#core/page/router-hooks.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { displayNameError, isEmail } from "#core/session/display-name.ts";
import { savePendingProfile } from "#core/session/pending-profile.ts";
import { FormField } from "#ui/form/form-field.tsx";
import { DemoNotice } from "./demo-sign-in.tsx";
import {
  AuthLink,
  FailureNotice,
  FooterText,
  LargeInput,
  MainButton,
  MfaNote,
  SmallPrint,
} from "./parts.tsx";
import { useAttempt } from "./use-attempt.ts";

const EXAMPLE_EMAIL = "you@example.com";

interface SignUpFormProps {
  /**
   * The form navigates to this path as it is, so the caller must pass it through `safeRedirect`
   * first.
   */
  next: string;
  requireMfa: boolean;
  mode: AuthConfig["auth_mode"];
}

export function SignUpForm({ next, requireMfa, mode }: SignUpFormProps) {
  const { signIn, startOidc } = useAuth();
  const router = useAppRouter();
  // This text is only shown if the failure has no message of its own.
  const { isBusy, error, attempt } = useAttempt("Couldn't start sign-up");
  const [errors, setErrors] = useState<{ name?: string | null; email?: string | null }>({});
  const nameInput = useRef<HTMLInputElement>(null);
  const emailInput = useRef<HTMLInputElement>(null);

  function submit(event: FormEvent) {
    event.preventDefault();
    const name = nameInput.current!.value;
    // Trim here, so that the check and both ways of signing up use the same address.
    const email = emailInput.current!.value.trim();
    // Check both fields before returning, so that the user sees all errors after one submit.
    const newErrors = {
      name: displayNameError(name),
      email: isEmail(email) ? null : `Enter your email address, like ${EXAMPLE_EMAIL}.`,
    };
    setErrors(newErrors);
    if (newErrors.name || newErrors.email) {
      // Focus the first invalid field in form order. This reads `newErrors`, because `errors`
      // still has the old values until the next render.
      (newErrors.name ? nameInput : emailInput).current!.focus();
      return;
    }
    // Let failures escape from this callback: `useAttempt` catches them, sets the message for
    // `FailureNotice` and ends the busy state.
    attempt(async () => {
      if (mode === "dev") {
        await signIn({ email, name: name.trim() });
        router.replace(next);
      } else {
        // Save first, because `startOidc` takes the browser to another page, and the form's input
        // is lost with this one.
        savePendingProfile(name, email);
        await startOidc("signup", next);
      }
    });
  }

  return (
    <form noValidate aria-label="Create your account" onSubmit={submit} className="grid gap-5">
      {mode === "dev" && <DemoNotice />}
      <FormField label="Your name" htmlFor="signup-name" error={errors.name}>
        <LargeInput
          ref={nameInput}
          id="signup-name"
          maxLength={100}
          autoComplete="name"
          aria-invalid={errors.name ? true : undefined}
          onChange={() => setErrors({ ...errors, name: null })}
        />
      </FormField>
      <FormField label="Email" htmlFor="signup-email" error={errors.email}>
        <LargeInput
          ref={emailInput}
          id="signup-email"
          type="email"
          inputMode="email"
          autoComplete="email"
          placeholder={EXAMPLE_EMAIL}
          aria-invalid={errors.email ? true : undefined}
          onChange={() => setErrors({ ...errors, email: null })}
        />
      </FormField>
      <FailureNotice error={error} />
      <MainButton type="submit" isBusy={isBusy}>
        Create account
      </MainButton>
      {mode === "oidc" && (
        <>
          <SmallPrint>Your browser opens our secure sign-up page, where you choose a password.</SmallPrint>
          {requireMfa && <MfaNote when="after choosing a password" />}
        </>
      )}
      <FooterText>
        Already have an account?{" "}
        <AuthLink to="/login" next={next}>
          Sign in
        </AuthLink>
      </FooterText>
      <p aria-live="polite" className="sr-only">
        {isBusy && mode === "oidc" && "Redirecting to the sign-up page…"}
      </p>
    </form>
  );
}
