/*
 * Routes the OAuth requests and runs the authorization code flow. The authorize step checks the
 * application's parameters, shows a form, checks the person's input and redirects back with a
 * code. The token step then exchanges that code, or later a refresh token, for new tokens. Codes
 * and sessions are kept by the sessions module; this code decides which error goes to the
 * application as a redirect or JSON, and which the person sees as a page.
 */
import type { Service } from "../kernel/service.ts";
import { findUserByEmail } from "../kernel/service.ts";
import { CLIENT_ID } from "./identity.ts";
import { findPendingInvitations } from "./invitations.ts";
import { renderMessagePage, renderSignInPage, renderSignUpPage } from "./pages.ts";
import { endSession, issueCode, openSession, redeemCode, renewSession } from "./sessions.ts";
import { findOrCreateUser } from "./users.ts";

/** The identity provider, which handles all requests below /oauth/. */
export async function handleOauthRequest(service: Service, request: Request): Promise<Response> {
  const url = new URL(request.url);
  // The query string isn't part of the key. A known path with another method, such as GET on the
  // token path, ends at the 404 page.
  switch (`${request.method} ${url.pathname}`) {
    case "GET /oauth/authorize":
    case "POST /oauth/authorize":
    case "GET /oauth/signup":
    case "POST /oauth/signup":
      return authorize(service, request, url);
    case "POST /oauth/token":
      return exchangeToken(service, new URLSearchParams(await request.text()));
    case "POST /oauth/revoke":
      // The answer is 200 even if the token is missing or invalid, in which case no session
      // changes.
      endSession(service, new URLSearchParams(await request.text()).get("token") ?? "");
      return new Response(null, { status: 200 });
    case "GET /oauth/logout":
      return logout(url.searchParams);
  }
  return renderMessagePage(404, "Nothing here", "Go back to Zanquill and sign in from there.");
}

/** Returns the URL if it belongs to the application, which listens on localhost, on any free port. */
function parseLoopbackUrl(text: string | null, path: string): URL | undefined {
  const url = URL.parse(text ?? "");
  return url?.protocol === "http:" && url.hostname === "localhost" && url.pathname === path ? url : undefined;
}

/**
 * Changes the given URL in place and keeps its other query parameters. Null values are skipped, so
 * the application gets no "state" if it sent none. Status 303 makes the browser follow a form post
 * with a GET.
 */
const redirect = (url: URL, parameters: Record<string, string | null>) => {
  for (const [name, value] of Object.entries(parameters))
    if (value !== null) url.searchParams.set(name, value);
  return new Response(null, { status: 303, headers: { location: url.href, "cache-control": "no-store" } });
};

interface OauthError {
  error: string;
  error_description: string;
}

/** Checks what the application sent. */
function findRequestError(searchParams: URLSearchParams): OauthError | undefined {
  if (searchParams.get("response_type") !== "code")
    return {
      error: "unsupported_response_type",
      error_description: "Only the response type “code” is supported",
    };
  // Only S256 is accepted because redeemCode compares the challenge with a SHA-256 hash of the
  // verifier.
  if (!searchParams.get("code_challenge") || searchParams.get("code_challenge_method") !== "S256")
    return { error: "invalid_request", error_description: "An S256 code challenge is required" };
  return undefined;
}

/** Checks what the person entered, and returns the message to show in the form. */
function findInputError(
  service: Service,
  { email, name, isSignUp }: { email: string; name: string; isSignUp: boolean },
): string | undefined {
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) return "Enter an email address.";
  const hasAccount = findUserByEmail(service, email) !== undefined;
  if (isSignUp) {
    if (!name) return "Enter your name.";
    return hasAccount ? "There's already an account with this address. Sign in instead." : undefined;
  }
  // An invitation is enough to sign in without an account, because findOrCreateUser then creates
  // one and accepts the invitation.
  const isInvited = findPendingInvitations(service, email).length > 0;
  return hasAccount || isInvited ? undefined : "There's no account with this address.";
}

async function authorize(service: Service, request: Request, { pathname, search, searchParams }: URL) {
  const callbackUrl = parseLoopbackUrl(searchParams.get("redirect_uri"), "/callback");
  const clientId = searchParams.get("client_id");
  // Must come before all other checks, because they report errors by redirecting to this URL.
  // Until the URL and client are known to be right, the error stays on a page.
  if (!callbackUrl || clientId !== CLIENT_ID) {
    return renderMessagePage(
      400,
      "This sign-in link doesn't work",
      "Start the sign-in again from the Zanquill app.",
    );
  }
  const state = searchParams.get("state");
  const requestError = findRequestError(searchParams);
  if (requestError) return redirect(callbackUrl, { ...requestError, state });

  const denyAccess = (error_description: string) =>
    redirect(callbackUrl, { error: "access_denied", error_description, state });
  const isSignUp = pathname.endsWith("/signup");
  if (isSignUp && !service.signupEnabled) return denyAccess("Sign-up is by invitation only");
  const renderForm = isSignUp ? renderSignUpPage : renderSignInPage;
  // The form posts back to the same path with the same query string, so all checks above run again
  // on the POST.
  if (request.method === "GET") return renderForm({ search, signupEnabled: service.signupEnabled });

  const form = new URLSearchParams(await request.text());
  // Comes before the input checks, because the cancel form sends no email.
  if (form.has("cancel")) return denyAccess("The sign-in was cancelled");
  const email = form.get("email")?.trim() ?? "";
  const name = form.get("name")?.trim() ?? "";
  const errorMessage = findInputError(service, { email, name, isSignUp });
  if (errorMessage)
    return renderForm({ search, email, name, errorMessage, signupEnabled: service.signupEnabled });

  // Stores the redirect URI exactly as sent, since redeemCode compares it as a string with the one
  // in the token request. The checks above guarantee that it and the challenge are present.
  const code = issueCode(service, {
    user: findOrCreateUser(service, email, name),
    clientId,
    redirectUri: searchParams.get("redirect_uri")!,
    challenge: searchParams.get("code_challenge")!,
    nonce: searchParams.get("nonce"),
  });
  return redirect(callbackUrl, { code, state });
}

function exchangeToken(service: Service, form: URLSearchParams): Response {
  const getField = (name: string) => form.get(name) ?? "";
  const fail = (error: string, status = 400) =>
    Response.json({ error }, { status, headers: { "cache-control": "no-store" } });
  if (getField("client_id") !== CLIENT_ID) return fail("invalid_client", 401);

  let tokens: object | undefined;
  if (getField("grant_type") === "authorization_code") {
    // Even a failed attempt uses up the code, so the client can't retry with a corrected verifier.
    const grant = redeemCode(service, getField("code"), {
      clientId: getField("client_id"),
      redirectUri: getField("redirect_uri"),
      verifier: getField("code_verifier"),
    });
    tokens = grant && openSession(service, grant);
  } else if (getField("grant_type") === "refresh_token") {
    tokens = renewSession(service, getField("refresh_token"));
  } else return fail("unsupported_grant_type");
  return tokens ? Response.json(tokens, { headers: { "cache-control": "no-store" } }) : fail("invalid_grant");
}

/**
 * Only sends the browser on. The session itself is ended by the revoke request.
 */
function logout(query: URLSearchParams): Response {
  const returnUrl = parseLoopbackUrl(query.get("logout_uri"), "/signed-out");
  if (returnUrl && query.get("client_id") === CLIENT_ID) return redirect(returnUrl, {});
  return renderMessagePage(200, "You're signed out", "Close this tab.");
}
