import { RotateCw } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { getErrorDetail, isApiError } from "#core/api/api-error.ts";
import { usePathname } from "#core/page/router-hooks.ts";
import { humanizeLabel } from "#shared/format.ts";
import { Button } from "../controls/button.tsx";
import { LinkButton } from "../controls/link-button.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { Callout } from "./callout.tsx";
import { classifyApiError, describeError, getErrorMessage } from "./classify-error.ts";
import { StateBlock } from "./state-block.tsx";

interface BlockProps {
  className?: string;
}

interface EmptyStateProps extends BlockProps {
  title: ReactNode;
  children?: ReactNode;
  actions?: ReactNode;
}

/** Use this for a list or page that has no data yet. The text should say what the user can do about it. */
export const EmptyState = (props: EmptyStateProps) => <StateBlock {...props} />;

interface NoMatchesProps extends BlockProps {
  children?: ReactNode;
  onClear?: () => void;
  clearLabel?: string;
}

/** For a list whose filters match nothing. */
export const NoMatches = ({
  children = "Nothing matches these filters.",
  onClear,
  clearLabel = "Clear filters",
  className,
}: NoMatchesProps) => (
  <div
    role="status"
    data-slot="no-matches"
    className={mergeClasses(
      "grid justify-items-center gap-2 px-4 py-10 text-center text-copy text-ink-2",
      className,
    )}
  >
    <div>{children}</div>
    {onClear && (
      <Button type="button" variant="ghost" size="sm" onClick={onClear}>
        {clearLabel}
      </Button>
    )}
  </div>
);

interface NotEnoughDataProps extends BlockProps {
  title?: ReactNode;
  /** The service's names for the missing inputs. */
  missing?: readonly string[];
  children?: ReactNode;
}

export const NotEnoughData = ({
  title = "Not enough data yet",
  missing = [],
  children,
  className,
}: NotEnoughDataProps) => (
  <StateBlock title={title} tone="warning" className={className}>
    {children}
    {missing.length > 0 && <p>Missing: {missing.map(humanizeLabel).join(", ")}</p>}
  </StateBlock>
);

/** A link to the page where something is set up. It is hidden on that page itself. */
const SetupLink = ({ href, children }: { href: string; children: ReactNode }) =>
  usePathname() !== href && (
    <LinkButton size="sm" href={href}>
      {children}
    </LinkButton>
  );

interface ConnectionNeededProps extends BlockProps {
  capability?: string;
  reason?: ReactNode;
  /** A sentence about what still works without the connection. */
  stillWorks?: ReactNode;
}

export const ConnectionNeeded = ({ capability, reason, stillWorks, className }: ConnectionNeededProps) => (
  <StateBlock
    title={capability ? `Connection needed: ${humanizeLabel(capability)}` : "Connection needed"}
    tone="beacon"
    role="status"
    actions={<SetupLink href="/integrations">Go to Integrations</SetupLink>}
    className={className}
  >
    {reason || "This needs a data source that isn't connected yet. Connecting one takes a couple of minutes."}
    {stillWorks && <> {stillWorks}</>}
  </StateBlock>
);

interface NotSetUpProps extends BlockProps {
  title?: ReactNode;
  children?: ReactNode;
  /** The page where the feature is set up. Pass an empty string for no link. */
  href?: string;
  action?: ReactNode;
}

export const NotSetUp = ({
  title = "Not set up yet",
  children,
  href = "/settings",
  action = "Open Settings",
  className,
}: NotSetUpProps) => (
  <StateBlock
    title={title}
    role="status"
    actions={href && <SetupLink href={href}>{action}</SetupLink>}
    className={className}
  >
    {children || "This isn't configured for your workspace yet."}
  </StateBlock>
);

interface TooManyRequestsProps extends BlockProps {
  /** How many seconds to wait before trying again. */
  retryAfter?: number;
  /** The limit that was reached, unless it's the number of requests. */
  reason?: string;
  onRetry?: () => void;
}

export function TooManyRequests({ retryAfter = 0, reason, onRetry, className }: TooManyRequestsProps) {
  const [secondsLeft, setSecondsLeft] = useState(Math.ceil(retryAfter));
  useEffect(() => {
    if (secondsLeft <= 0) return;
    const timer = setTimeout(() => setSecondsLeft(secondsLeft - 1), 1000);
    return () => clearTimeout(timer);
  }, [secondsLeft]);

  return (
    <StateBlock
      title="Too many requests"
      tone="warning"
      role="status"
      actions={
        onRetry && (
          <TryAgainButton onRetry={onRetry} disabled={secondsLeft > 0}>
            {secondsLeft > 0 ? `Retry in ${secondsLeft}s` : "Retry"}
          </TryAgainButton>
        )
      }
      className={className}
    >
      {reason ? `${reason}.` : "Too many requests in a short time. Wait a moment, then try again."}
    </StateBlock>
  );
}

interface SessionEndedProps extends BlockProps {
  /** Whether the organization requires a second factor that this session doesn't have. */
  mfa?: boolean;
}

export const SessionEnded = ({ mfa = false, className }: SessionEndedProps) => (
  <StateBlock
    title={mfa ? "Multi-factor authentication required" : "Your session has ended"}
    tone="warning"
    role="alert"
    actions={
      <LinkButton size="sm" href={mfa ? "/login?reason=mfa" : "/login"} variant="primary">
        Sign in again
      </LinkButton>
    }
    className={className}
  >
    {mfa
      ? "Your organization requires an authenticator app (TOTP). Sign in again and complete the verification step."
      : "Sign in again to continue. You keep everything you saved."}
  </StateBlock>
);

interface NoAccessProps extends BlockProps {
  message?: ReactNode;
}

export const NoAccess = ({ message, className }: NoAccessProps) => (
  <StateBlock title="You don't have access to this" tone="danger" role="alert" className={className}>
    {message || "Your role in this organization doesn't allow this action. Ask an owner or admin for access."}
  </StateBlock>
);

interface ErrorStateProps extends BlockProps {
  error: unknown;
  onRetry?: () => void;
  /** The missing content, for the error message, such as "your restock plan". */
  dataName?: string;
  /** The kind of record that the page shows, such as "upload". */
  recordType?: string;
  notFoundTitle?: string;
  /** A link for leaving the page of a record that doesn't exist. */
  back?: { href: string; label: string };
  /** Whether to offer a retry even if the record doesn't exist. */
  canRetryNotFound?: boolean;
}

/** Shows why something couldn't be loaded, and what the user can do. The error decides which notice appears. */
export function ErrorState(props: ErrorStateProps) {
  const { error, onRetry, dataName, className } = props;
  const { kind, retryable, capability, message } = classifyApiError(error);

  switch (kind) {
    case "connect":
      return <ConnectionNeeded capability={capability} reason={message} className={className} />;
    case "setup":
      return <NotSetUp className={className}>{message}</NotSetUp>;
    case "rate_limited": {
      // Only errors about Keepa tokens have this field. Their message names the limit.
      const isAboutKeepaTokens = Boolean(getErrorDetail(error).retry_after_seconds);
      return (
        <TooManyRequests
          retryAfter={isApiError(error) ? error.retryAfter : undefined}
          reason={isAboutKeepaTokens ? message : undefined}
          onRetry={onRetry}
          className={className}
        />
      );
    }
    case "signed_out":
      return <SessionEnded mfa={isMfaRequiredMessage(message)} className={className} />;
    case "not_found":
      return <NotFound {...props} message={message} />;
  }

  if (isApiError(error) && error.kind === "forbidden") {
    return <NoAccess message={error.message} className={className} />;
  }
  const isOffline = isApiError(error) && error.kind === "network";
  const { title, status, requestId } = describeError(error, { dataName });
  const failureTitle = kind === "refused" ? "This couldn't be done" : title;
  return (
    <StateBlock
      title={isOffline ? "Can't reach Zanquill" : failureTitle}
      tone="danger"
      role="alert"
      actions={onRetry && retryable && <TryAgainButton onRetry={onRetry} />}
      className={className}
    >
      {getErrorMessage(error)}
      {!isOffline && <ErrorDetails status={status} requestId={requestId} />}
    </StateBlock>
  );
}

function NotFound({
  error,
  message,
  recordType,
  notFoundTitle,
  back,
  canRetryNotFound,
  onRetry,
  className,
}: ErrorStateProps & { message: string }) {
  const description = recordType ? describeError(error, { recordType }) : { title: "Not found", message };
  let actions: ReactNode;
  if (back)
    actions = (
      <LinkButton size="sm" href={back.href} variant="secondary">
        {back.label}
      </LinkButton>
    );
  else if (canRetryNotFound && onRetry) actions = <TryAgainButton onRetry={onRetry} />;
  return (
    <EmptyState title={notFoundTitle ?? description.title} actions={actions} className={className}>
      {description.message}
    </EmptyState>
  );
}

interface PartialDataNoticeProps extends BlockProps {
  children: ReactNode;
  onRetry: () => void;
}

/**
 * A notice with a retry button, for a list that combines several responses. Show it if one of them couldn't be loaded.
 */
export const PartialDataNotice = ({ children, onRetry, className }: PartialDataNoticeProps) => (
  <Callout
    variant="caution"
    role="status"
    className={mergeClasses("flex w-auto flex-wrap items-center justify-between gap-2", className)}
  >
    {children}
    <Button type="button" variant="ghost" size="sm" onClick={() => onRetry()}>
      Try again
    </Button>
  </Callout>
);

const isMfaRequiredMessage = (message: string) => /multi-factor authentication required/i.test(message);

function ErrorDetails({ status, requestId }: { status?: number; requestId?: string }) {
  if (!requestId) return null;
  return (
    <details className="mt-1.5 text-label text-ink-2">
      <summary className="w-fit rounded-tag hover:text-ink">Details</summary>
      <code className="mt-1 block break-all select-all">
        {status ? `HTTP ${status} · ` : ""}request {requestId}
      </code>
    </details>
  );
}

interface TryAgainButtonProps {
  onRetry: () => void;
  disabled?: boolean;
  children?: ReactNode;
}

export const TryAgainButton = ({ onRetry, disabled, children = "Try again" }: TryAgainButtonProps) => (
  <Button type="button" size="sm" disabled={disabled} onClick={() => onRetry()}>
    <RotateCw aria-hidden="true" />
    {children}
  </Button>
);
