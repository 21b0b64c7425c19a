/*
 * Completes a sign-in when the identity provider sends the user back with its answer in the query
 * string. The effect exchanges that query for a session, stores it and moves on to the requested
 * page; a failure replaces the waiting text with an error and a link to try again.
 */
import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { useAppRouter, useSearchParams } from "#core/page/router-hooks.ts";
import { setSession } from "#core/session/web-session.ts";
import { completeSignInCallback, OidcError } from "#core/session/web-sign-in.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { LoadingDots } from "#ui/status/loading-dots.tsx";
import { AuthNotice } from "./auth-notice.tsx";

type Completion = ReturnType<typeof completeSignInCallback>;

/**
 * The sign-in results by query string. The panel may render several times, but the identity provider accepts each
 * authorization code only once.
 */
const completionByQuery = new Map<string, Completion>();

/**
 * Stores the promise, not its result, so a second call during the exchange joins the first one. A
 * rejected promise is kept as well: the same query fails the same way until the page is reloaded.
 */
function completeOnce(query: string): Completion {
  const completion = completionByQuery.get(query) ?? completeSignInCallback(new URLSearchParams(query));
  completionByQuery.set(query, completion);
  return completion;
}

/** Finishes a sign-in that the page started without the host. */
export function CallbackPanel() {
  // A string compares by value, so the effect doesn't run again just because the parameters come
  // as a new object.
  const queryString = useSearchParams().toString();
  const router = useAppRouter();
  const queryClient = useQueryClient();
  const [failure, setFailure] = useState<unknown>();

  useEffect(() => {
    let isMounted = true;
    completeOnce(queryString).then(
      ({ session, next }) => {
        // A run that was cleaned up does nothing with the result. The next run gets the same
        // promise and applies it.
        if (!isMounted) return;
        // Keep the sign-in options, because they are the same for all users.
        queryClient.removeQueries({ predicate: ({ queryKey }) => queryKey[0] !== "auth" });
        // Comes after the cached data of an earlier user is removed and before the navigation, so
        // the next page finds the new session and no old data.
        setSession(session);
        router.replace(next);
      },
      (error) => isMounted && setFailure(error),
    );
    return () => {
      isMounted = false;
    };
  }, [queryString, queryClient, router]);

  if (!failure)
    return (
      <p className="flex items-center gap-3 text-copy text-ink-2">
        <LoadingDots label="Finishing sign-in" />
        Finishing sign-in…
      </p>
    );
  const isCancelled = failure instanceof OidcError && failure.idpError === "access_denied";
  return (
    <div className="grid gap-5">
      <AuthNotice
        tone="danger"
        role="alert"
        title={isCancelled ? "Sign-in was cancelled" : "We couldn't sign you in"}
      >
        {(failure instanceof Error && failure.message) || "Something went wrong while signing you in."}
      </AuthNotice>
      <Button asChild variant="primary" size="lg" className="w-full">
        <Link href="/login">Try signing in again</Link>
      </Button>
    </div>
  );
}
