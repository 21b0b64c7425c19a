/*
 * Builds the HTML pages of the sign-in flow as strings and returns them as finished responses. The
 * sign-in, sign-up and message pages share one frame, which adds the styles and headers. Nothing
 * is kept between requests: the query string of the sign-in travels along in the links and form
 * actions, so the provider receives the same parameters at each step. The pages contain no script
 * and work through ordinary links and form submits.
 */
import { capitalize } from "#shared/format.ts";
import { PEOPLE, type Person } from "../kernel/samples.ts";

interface FormPageOptions {
  /** The query string of the current sign-in. Every form and link passes it on. */
  search: string;
  /**
   * Decides whether the sign-in page links to sign-up. The sign-up page doesn't read it.
   */
  signupEnabled: boolean;
  email?: string;
  name?: string;
  errorMessage?: string;
}

/**
 * Turns each of the five characters into a numeric reference, such as number 38 for an ampersand.
 * Quotes are included because the results also go into quoted attributes. The browser decodes the
 * references, so an escaped query string still arrives unchanged.
 */
const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (c) => `&#${c.charCodeAt(0)};`);

/**
 * Inlined in each page, because the content security policy admits inline styles but no external
 * stylesheet.
 */
const STYLE = `
:root { color-scheme: light dark; --ink: light-dark(#14212b, #eef3f6); --soft: light-dark(#5b6b76, #9db0bc);
  --line: light-dark(#dde4e8, #2b3a45); --card: light-dark(#fff, #14202a); --accent: light-dark(#0b6e75, #4cc3c7);
  --on-accent: light-dark(#fff, #06222a); --hover: light-dark(#f3f7f8, #1b2a35); --danger: light-dark(#a8321f, #ff9d87) }
* { box-sizing: border-box }
body { margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 32px 16px; color: var(--ink);
  font: 15px/1.5 system-ui, sans-serif;
  background: radial-gradient(90% 70% at 50% -10%, light-dark(#cfe9ea, #12373f), transparent), light-dark(#f4f7f8, #0c151c) }
main { width: min(100%, 420px); background: var(--card); border: 1px solid var(--line); border-radius: 18px;
  padding: 36px 32px 28px; box-shadow: 0 24px 60px -28px #0b2a3366 }
.brand { font-weight: 700; letter-spacing: .14em; font-size: 12px; text-transform: uppercase; color: var(--accent) }
h1 { font-size: 24px; line-height: 1.25; letter-spacing: -.01em; margin: 10px 0 4px }
p { margin: 0; color: var(--soft) }
form { margin: 0 }
.people { display: grid; gap: 8px; margin: 24px 0 }
.person { display: flex; align-items: center; gap: 12px; width: 100%; padding: 10px 12px; text-align: left; font: inherit;
  color: inherit; background: none; border: 1px solid var(--line); border-radius: 12px; cursor: pointer }
.person:hover { background: var(--hover); border-color: var(--accent) }
.person i { display: grid; place-items: center; width: 36px; height: 36px; border-radius: 50%; font-style: normal;
  font-weight: 600; font-size: 13px; background: color-mix(in srgb, var(--accent) 16%, transparent); color: var(--accent) }
.person b { display: block; font-weight: 600 } .person small { color: var(--soft); font-size: 13px }
label { display: block; font-weight: 600; font-size: 13px; margin: 16px 0 6px }
input { width: 100%; height: 42px; padding: 0 12px; font: inherit; color: inherit; background: transparent;
  border: 1px solid var(--line); border-radius: 10px }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px }
.go { width: 100%; height: 44px; margin-top: 18px; font: inherit; font-weight: 600; color: var(--on-accent);
  background: var(--accent); border: 0; border-radius: 10px; cursor: pointer } .go:hover { filter: brightness(1.07) }
.problem { margin-top: 18px; color: var(--danger); font-weight: 500 }
footer { display: flex; justify-content: space-between; gap: 16px; margin-top: 22px; padding-top: 16px;
  border-top: 1px solid var(--line); font-size: 14px }
a, .plain { color: var(--accent); text-decoration: none; font: inherit; background: none; border: 0; padding: 0; cursor: pointer }
a:hover, .plain:hover { text-decoration: underline }`;

/**
 * Inserts the title (twice) and the content as they are, so callers must pass text from a request
 * through escapeHtml first.
 */
function renderPage(status: number, title: string, content: string): Response {
  return new Response(
    `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title}</title>
<meta name="viewport" content="width=device-width"><style>${STYLE}</style></head>
<body><main><div class="brand">Zanquill</div><h1>${title}</h1>${content}</main></body></html>`,
    {
      status,
      headers: {
        "content-type": "text/html; charset=utf-8",
        "cache-control": "no-store",
        "referrer-policy": "no-referrer",
        // Signing in redirects from a form to the application, so the application's URL must be allowed as a form
        // target.
        "content-security-policy":
          "default-src 'none'; style-src 'unsafe-inline'; form-action 'self' http://localhost:*; frame-ancestors 'none'; base-uri 'none'",
      },
    },
  );
}

export const renderMessagePage = (status: number, title: string, message: string) =>
  renderPage(status, title, `<p>${message}</p>`);

const renderErrorMessage = (errorMessage?: string) =>
  errorMessage ? `<p class="problem" role="alert">${escapeHtml(errorMessage)}</p>` : "";

const renderEmailField = (email = "") =>
  `<label for="email">Email</label>
<input id="email" name="email" type="email" autocomplete="email" required value="${escapeHtml(email)}">`;

/**
 * Cancel has a form of its own, so the required fields of the main form can't block it. It posts
 * to the given path, where the provider looks for "cancel" before it validates the other fields.
 */
const renderFooter = (path: string, search: string, link: string) =>
  `<footer>${link}<form method="post" action="${path}${escapeHtml(search)}">
<button class="plain" name="cancel" value="1">Cancel</button></form></footer>`;

/**
 * A name of two words gives two letters. A double space yields an empty word, whose undefined
 * first letter adds nothing when joined.
 */
const getInitials = (name: string) =>
  name
    .split(" ")
    .map((word) => word[0])
    .join("");

function renderPersonButton(role: string, { name, email }: (typeof PEOPLE)[Person]): string {
  // Without a name, the address stands in. It contains no space, so the result is its first
  // character in upper case.
  const initials = getInitials(name || email.toUpperCase());
  return `<button class="person" name="email" value="${email}"><i aria-hidden="true">${initials}</i>
<span><b>${name}</b><small>${capitalize(role)} · ${email}</small></span></button>`;
}

/**
 * Both forms post an "email" field to the same URL, so a click on a sample person counts as typing
 * that address. They are separate because the empty required input would otherwise stop those
 * buttons from submitting.
 */
export function renderSignInPage({ search, signupEnabled, email, errorMessage }: FormPageOptions): Response {
  const action = `/oauth/authorize${escapeHtml(search)}`;
  const personButtons = Object.entries(PEOPLE).map(([role, person]) => renderPersonButton(role, person));
  // The empty span keeps Cancel on the right: the footer spreads its children apart, and a single
  // child would move to the left.
  const link = signupEnabled
    ? `<a href="/oauth/signup${escapeHtml(search)}">Create an account</a>`
    : "<span></span>";
  return renderPage(
    200,
    "Sign in",
    `<p>This is the sample service: no password needed.</p>
<form class="people" method="post" action="${action}">${personButtons.join("")}</form>
<form method="post" action="${action}">${renderEmailField(email)}${renderErrorMessage(errorMessage)}<button class="go">Sign in</button></form>
${renderFooter("/oauth/authorize", search, link)}`,
  );
}

/**
 * Shown again with the person's entries and an error message if the provider rejects them. The
 * status is 200 in that case too.
 */
export function renderSignUpPage({ search, email, name = "", errorMessage }: FormPageOptions): Response {
  return renderPage(
    200,
    "Create your account",
    `<p>You'll start with an empty workspace of your own.</p>
<form method="post" action="/oauth/signup${escapeHtml(search)}">
<label for="name">Name</label><input id="name" name="name" autocomplete="name" required value="${escapeHtml(name)}">
${renderEmailField(email)}${renderErrorMessage(errorMessage)}<button class="go">Create account</button></form>
${renderFooter("/oauth/signup", search, `<a href="/oauth/authorize${escapeHtml(search)}">Sign in instead</a>`)}`,
  );
}
