import type { Service } from "../kernel/service.ts";
import { userByEmail } from "../kernel/service.ts";
import { CLIENT_ID } from "./identity.ts";
import { waitingFor } from "./invitations.ts";
import { messagePage, signInPage, signUpPage } from "./pages.ts";
import { endSession, issueCode, openSession, redeemCode, renewSession } from "./sessions.ts";
import { admit } from "./users.ts";

/** The identity provider, which handles all requests below /oauth/. */
export async function provide(service: Service, request: Request): Promise<Response> {
  const url = new URL(request.url);
  switch (`${request.method} ${url.pathname}`) {
    case "GET /oauth/authorize":
    case "POST /oauth/authorize":
    case "GET /oauth/signup":
    case "POST /oauth/signup":
      return authorize(service, request, url);
    case "POST /oauth/token":
      return token(service, new URLSearchParams(await request.text()));
    case "POST /oauth/revoke":
      endSession(service, new URLSearchParams(await request.text()).get("token") ?? "");
      return new Response(null, { status: 200 });
    case "GET /oauth/logout":
      return logout(url.searchParams);
  }
  return messagePage(404, "Nothing here", "Go back to Zanquill and sign in from there.");
}

/** Returns the URL if it belongs to the application, which listens on localhost, on any free port. */
function loopbackAddress(text: string | null, path: string): URL | undefined {
  const url = URL.parse(text ?? "");
  return url?.protocol === "http:" && url.hostname === "localhost" && url.pathname === path ? url : undefined;
}

const redirect = (to: URL, values: Record<string, string | null>) => {
  for (const [name, value] of Object.entries(values)) if (value !== null) to.searchParams.set(name, value);
  return new Response(null, { status: 303, headers: { location: to.href, "cache-control": "no-store" } });
};

async function authorize(service: Service, request: Request, { pathname, search, searchParams }: URL) {
  const back = loopbackAddress(searchParams.get("redirect_uri"), "/callback");
  const clientId = searchParams.get("client_id");
  if (!back || clientId !== CLIENT_ID) {
    return messagePage(
      400,
      "This sign-in link doesn't work",
      "Start the sign-in again from the Zanquill app.",
    );
  }
  const state = searchParams.get("state");
  const fail = (error: string, error_description: string) =>
    redirect(back, { error, error_description, state });
  const challenge = searchParams.get("code_challenge");
  if (searchParams.get("response_type") !== "code")
    return fail("unsupported_response_type", "Only the response type “code” is supported");
  if (!challenge || searchParams.get("code_challenge_method") !== "S256") {
    return fail("invalid_request", "An S256 code challenge is required");
  }

  const signUp = pathname.endsWith("/signup");
  if (signUp && !service.signupEnabled) return fail("access_denied", "Sign-up is by invitation only");
  const page = signUp ? signUpPage : signInPage;
  if (request.method === "GET") return page({ search, signupEnabled: service.signupEnabled });

  const form = new URLSearchParams(await request.text());
  if (form.has("cancel")) return fail("access_denied", "The sign-in was cancelled");
  const email = form.get("email")?.trim() ?? "";
  const name = form.get("name")?.trim() ?? "";
  const again = (problem: string) =>
    page({ search, email, name, problem, signupEnabled: service.signupEnabled });
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) return again("Enter an email address.");
  const known = userByEmail(service, email);
  if (signUp && !name) return again("Enter your name.");
  if (signUp && known) return again("There's already an account with this address. Sign in instead.");
  const isInvited = waitingFor(service, email).length > 0;
  if (!signUp && !known && !isInvited) return again("There's no account with this address.");

  const code = issueCode(service, {
    user: admit(service, email, name),
    clientId,
    redirectUri: searchParams.get("redirect_uri")!,
    challenge,
    nonce: searchParams.get("nonce"),
  });
  return redirect(back, { code, state });
}

function token(service: Service, form: URLSearchParams): Response {
  const field = (name: string) => form.get(name) ?? "";
  const fail = (error: string, status = 400) =>
    Response.json({ error }, { status, headers: { "cache-control": "no-store" } });
  if (field("client_id") !== CLIENT_ID) return fail("invalid_client", 401);

  let tokens: object | undefined;
  if (field("grant_type") === "authorization_code") {
    const grant = redeemCode(service, field("code"), {
      clientId: field("client_id"),
      redirectUri: field("redirect_uri"),
      verifier: field("code_verifier"),
    });
    tokens = grant && openSession(service, grant);
  } else if (field("grant_type") === "refresh_token") {
    tokens = renewSession(service, field("refresh_token"));
  } else return fail("unsupported_grant_type");
  return tokens ? Response.json(tokens, { headers: { "cache-control": "no-store" } }) : fail("invalid_grant");
}

function logout(query: URLSearchParams): Response {
  const back = loopbackAddress(query.get("logout_uri"), "/signed-out");
  if (back && query.get("client_id") === CLIENT_ID) return redirect(back, {});
  return messagePage(200, "You're signed out", "Close this tab.");
}
