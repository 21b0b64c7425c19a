/*
 * Small presentational pieces that give the sign-in and sign-up forms the same look. They keep no
 * state, so the caller passes in the busy flag, the error text and the return path.
 */
import { ArrowRight } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { Button, type ButtonProps } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Link } from "#ui/controls/link.tsx";
import { AuthNotice } from "./auth-notice.tsx";

/**
 * A busy button is disabled, so a second click can't start another attempt. The attributes come
 * last, so a `className` from the caller replaces the size classes here instead of extending them.
 */
export const MainButton = ({ isBusy, children, ...attributes }: ButtonProps & { isBusy: boolean }) => (
  <Button
    variant="primary"
    size="lg"
    loading={isBusy}
    disabled={isBusy}
    className="h-10 w-full aura:h-11"
    {...attributes}
  >
    {children}
    <ArrowRight aria-hidden="true" />
  </Button>
);

/**
 * `ref` arrives as an ordinary prop and is passed on with the others. The sign-up form needs it to
 * read and focus its fields.
 */
export const LargeInput = (props: ComponentProps<"input">) => (
  <Input className="h-10 text-body aura:h-11" {...props} />
);

/**
 * An empty string means that nothing failed, and React renders nothing for it.
 */
export const FailureNotice = ({ error }: { error: string }) =>
  error && (
    <AuthNotice tone="danger" role="alert">
      {error}
    </AuthNotice>
  );

export const SmallPrint = ({ children }: { children: ReactNode }) => (
  <p className="text-ink-3 text-label">{children}</p>
);

export const MfaNote = ({ when }: { when: string }) => (
  <p className="text-ink-3 text-label">
    <strong className="font-medium text-ink-2">Multi-factor authentication is on.</strong> You'll set up an
    authenticator app (TOTP) {when}.
  </p>
);

export const FooterText = ({ children }: { children: ReactNode }) => (
  <p className="mt-2 border-rule border-t pt-5 text-copy text-ink-2">{children}</p>
);

/** Links to the other sign-in page, and keeps the path to return to. */
export const AuthLink = ({ to, next, children }: { to: string; next: string; children: ReactNode }) => (
  <Link
    href={next === "/" ? to : `${to}?next=${encodeURIComponent(next)}`}
    className="font-medium text-accent-text underline decoration-current/40 underline-offset-3 hover:decoration-current"
  >
    {children}
  </Link>
);
