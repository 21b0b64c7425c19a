/*
 * Renders the login panel under a mocked auth context, and checks which options, notices,
 * redirects and errors users get. Each test goes through `renderLogin`, which merges the test's
 * settings into that context, mounts the routes in a memory router and returns the context, so
 * that its mocks can be inspected. The address passed in picks the route and carries the query
 * parameters that the panel reads.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import type { ComponentProps } from "react";
import { MemoryRouter, Route, Routes } from "react-router";
import { expect, test, vi } from "vitest";
import { ApiError } from "#core/api/api-error.ts";
import { AuthContext, type AuthContextValue } from "#core/session/desktop-auth-context.tsx";
import { LoginPanel } from "./login-panel.tsx";

type Settings = Partial<NonNullable<AuthContextValue["authConfig"]>>;

/**
 * `settings` is merged into a working OIDC configuration. `context` is spread last and replaces
 * whole fields, so `authConfig: null` there discards the merged settings.
 */
function renderLogin(address: string, settings: Settings, context: Partial<AuthContextValue> = {}) {
  const auth = {
    ready: true,
    session: null,
    authConfig: { auth_mode: "oidc", signup_enabled: true, require_mfa: false, ...settings },
    startOidc: vi.fn(async () => {}),
    signIn: vi.fn(async () => {}),
    ...context,
  } as unknown as AuthContextValue;
  const panel = (props: ComponentProps<typeof LoginPanel>) => <LoginPanel {...props} />;
  // The catch-all route renders plain text, so a redirect to any path but these two shows up as
  // "another page".
  render(
    <AuthContext value={auth}>
      <MemoryRouter initialEntries={[address]}>
        <Routes>
          <Route path="/login" element={panel({})} />
          <Route path="/register" element={panel({ intent: "signup" })} />
          <Route path="*" element="another page" />
        </Routes>
      </MemoryRouter>
    </AuthContext>,
  );
  return auth;
}

// Each row has an address, settings, a pattern that must appear and one that must not. In dev
// mode, `/register` must show the form even if sign-up is disabled.
test.each<[string, Settings, RegExp, RegExp]>([
  ["/login", {}, /Create an account/, /invitation only/],
  ["/login", { signup_enabled: false }, /Accounts are by invitation only\. Ask/, /Create an account/],
  ["/login", { auth_mode: "dev" }, /Continue in demo mode/, /Continue to sign in/],
  ["/login?expired=1&reason=mfa", {}, /Your session expired.*Multi-factor/, /signed out/],
  ["/register", {}, /Your name/, /Demo mode/],
  ["/register", { signup_enabled: false }, /Ask your workspace owner/, /Your name/],
  ["/register", { auth_mode: "dev", signup_enabled: false }, /Demo mode.*Your name/, /invitation/],
])("shows the right options at %s with the settings %j", (address, settings, shown, hidden) => {
  renderLogin(address, settings);
  expect(document.body.textContent).toMatch(shown);
  expect(document.body.textContent).not.toMatch(hidden);
});

test("sign-in settings that couldn't be loaded can be retried", () => {
  // The detail rules out a retry, but the button must still appear, because nobody can sign in
  // without the settings.
  const authConfigError = new ApiError("server", 200, "Unreadable", { detail: { retryable: false } });
  const refetchAuthConfig = vi.fn();
  renderLogin("/login", {}, { authConfig: null, authConfigError, refetchAuthConfig });
  fireEvent.click(screen.getByRole("button", { name: "Try again" }));
  expect(refetchAuthConfig).toHaveBeenCalled();
});

test("redirects users who are already signed in", async () => {
  // An empty object is enough, because the panel only checks whether a session exists.
  renderLogin("/register?next=/leads", {}, { session: {} as AuthContextValue["session"] });
  await screen.findByText("another page");
});

test.each([
  ["The browser sign-in timed out.", "The browser sign-in timed out."],
  ["access_denied", "You cancelled sign-in, or the sign-in service denied access."],
])("returns only to a safe path after sign-in, and shows why it failed: %s", async (failure, told) => {
  const startOidc = vi.fn(() => Promise.reject(new Error(failure)));
  // The value starts with a slash, but browsers read `//elsewhere.example` as another host, so
  // `startOidc` must get "/" instead.
  renderLogin("/login?next=//elsewhere.example", {}, { startOidc });
  fireEvent.click(screen.getByRole("button", { name: "Continue to sign in" }));
  expect((await screen.findByRole("alert")).textContent).toBe(told);
  expect(startOidc).toHaveBeenCalledWith("login", "/");
});

test("signing up validates both fields, and keeps the name for the new account", async () => {
  const { startOidc } = renderLogin("/register?next=/leads", {});
  const name = screen.getByLabelText("Your name");
  const submit = screen.getByRole("button", { name: "Create account" });
  // Two spaces count as no name, and the email is still blank, so one submit must report both
  // fields.
  fireEvent.change(name, { target: { value: "  " } });
  fireEvent.click(submit);
  expect(screen.getAllByRole("alert").map((alert) => alert.textContent)).toEqual([
    "Enter your name.",
    "Enter your email address, like you@example.com.",
  ]);
  expect(document.activeElement).toBe(name);

  fireEvent.change(name, { target: { value: "Ada Lovelace" } });
  fireEvent.change(screen.getByLabelText("Email"), { target: { value: "ada@example.com" } });
  fireEvent.click(submit);
  await expect.poll(() => startOidc).toHaveBeenCalledWith("signup", "/leads");
  // The browser leaves the app for OIDC sign-up, so the name has to wait in session storage.
  expect(sessionStorage.getItem("zq.signup.profile.v1")).toContain("Ada Lovelace");
});
