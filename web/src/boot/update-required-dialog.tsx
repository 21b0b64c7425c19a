/*
 * Shows a modal dialog that asks for an update, follows its progress and offers the buttons that
 * fit the moment. UpdateRequiredDialog takes everything from useUpdateGate and renders nothing
 * until there is something to show. UpdateDialog opens the native dialog, catches Escape and lays
 * out the versions, the steps, the status and the actions. The kind of the view drives it:
 * StatusText picks the text by it, Actions picks the buttons, and a change of it moves the focus
 * to the new primary button. With force, the "Later" button is left out and the wording turns to
 * security.
 */
import { Check, Download, LoaderCircle, ShieldAlert, TriangleAlert } from "lucide-react";
import { DismissableLayer } from "radix-ui/internal";
import { type ReactNode, useEffect, useEffectEvent, useId, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import type { UpdateState } from "#shared/ipc.ts";
import { Button, type ButtonProps } from "#ui/controls/button.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { ProgressBar } from "#ui/status/progress-bar.tsx";
import { manualSteps, type UpdateStep, type UpdateView, updateSteps } from "./update-view.ts";
import { type RequiredUpdate, useUpdateGate } from "./use-update-gate.ts";

/** Covers the whole application while this version is too old. */
export function UpdateRequiredDialog() {
  const update = useUpdateGate();
  const { state, view, visible } = update;
  // visible alone isn't enough: UpdateDialog reads state and view without checks, so both must
  // exist. Returning null removes an open dialog, and its cleanup then closes it.
  if (!visible || !state || !view) return null;
  return createPortal(
    <DismissableLayer.Branch className="pointer-events-auto">
      <UpdateDialog update={update} state={state} view={view} />
    </DismissableLayer.Branch>,
    document.body,
  );
}

interface DialogProps {
  update: RequiredUpdate;
  state: UpdateState;
  view: UpdateView;
}

function UpdateDialog({ update, state, view }: DialogProps) {
  const { force, dismiss } = update;
  const { minimumVersion, minimumUnreadable } = state.policy;
  const dialog = useRef<HTMLDialogElement>(null);
  const id = useId();

  // Use a modal dialog, because it covers everything else and makes it inert. Close the dialog before it is removed
  // from the document, or the focus wouldn't return to where it was.
  useLayoutEffect(() => {
    // The cleanup closes the very element that was opened here, whatever the ref holds by then. As
    // the dependencies are empty, a new view doesn't open the dialog again.
    const element = dialog.current!;
    element.showModal();
    return () => element.close();
  }, []);
  // Handle Escape before the page does, or the key would also close a dialog below this one.
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== "Escape") return;
    // Without this, the browser would close the native dialog itself while React still has it
    // rendered. Whether it goes is left to dismiss and to the visible flag that comes back from
    // useUpdateGate.
    event.preventDefault();
    event.stopPropagation();
    dismiss();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    // The third argument selects the capture phase, in which window hears a key before the
    // elements of the page. Removing the listener needs the same function and the same flag. As
    // onKeyDown sees the latest dismiss, one subscription lasts until the dialog goes.
    window.addEventListener("keydown", listener, true);
    return () => window.removeEventListener("keydown", listener, true);
  }, []);
  // Depends on the kind only, so new percentages during a download don't pull the focus back.
  // Views without a primary button, such as "checking", leave it where it is. This runs after
  // showModal, since layout effects come first, and so overrides the browser's own choice of
  // focus.
  useEffect(() => {
    if (view.kind) dialog.current!.querySelector<HTMLElement>("[data-primary]")?.focus();
  }, [view.kind]);

  const steps = updateSteps(state, view);
  // The first step that is current or has a problem carries the status in place of its hint. If
  // there is none, the same status is shown below the list, so it appears exactly once.
  const activeStep = steps.find((step) => step.state === "current" || step.state === "problem");
  const status = <Status update={update} state={state} view={view} />;
  const requiredVersion = minimumVersion ?? "a newer version";
  return (
    <dialog
      ref={dialog}
      role="alertdialog"
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-lead`}
      tabIndex={-1}
      className="m-auto max-h-[calc(100dvh-2rem)] w-[min(35rem,calc(100vw-2rem))] overflow-y-auto rounded-dialog bg-raised p-6 text-copy text-ink shadow-pop inset-ring inset-ring-float-edge outline-none backdrop:bg-scrim aura:p-8"
    >
      <header className="grid justify-items-start gap-1.5">
        <p className="font-semibold text-ink-3 text-meta uppercase tracking-[0.06em] aura:hidden">
          {force ? "Security update" : "Update"}
        </p>
        <span
          aria-hidden="true"
          className="mb-2 grid size-11 place-items-center rounded-card bg-accent-soft text-accent-text sleek:hidden"
        >
          {force ? <ShieldAlert className="size-5" /> : <Download className="size-5" />}
        </span>
        <h2 id={`${id}-title`} className="font-semibold text-page">
          {force ? "Security update required" : "Update required"}
        </h2>
        <p id={`${id}-lead`} className="text-ink-2">
          {force
            ? `Version ${requiredVersion} fixes a security issue. You're on ${state.currentVersion}. Zanquill stays paused until you update.`
            : `You need Zanquill ${requiredVersion} or later. You're on ${state.currentVersion}.`}
        </p>
        {minimumUnreadable && (
          <p className="text-ink-2">
            Zanquill couldn't read the required version number. Install the latest version to stay safe.
          </p>
        )}
      </header>

      <dl className="mt-5 grid grid-cols-3 gap-4 border-rule border-y py-3.5">
        <Fact name="Installed">{state.currentVersion}</Fact>
        <Fact name="Required">
          {minimumUnreadable ? "Newer version" : `${minimumVersion ?? "Unknown"} or later`}
        </Fact>
        <Fact name="Available" good={state.policy.updateMeetsMinimum === true}>
          {state.latestVersion ?? (view.kind === "checking" ? "Checking…" : "Not reported")}
        </Fact>
      </dl>

      <ol aria-label="Update steps" className="mt-5 grid gap-3.5">
        {steps.map((step, index) => (
          <li
            key={step.id}
            aria-current={step.state === "current" ? "step" : undefined}
            className="grid grid-cols-[1.5rem_1fr] gap-x-3"
          >
            <StepMark step={step} number={index + 1} />
            <div className="min-w-0 self-center">
              <p className={mergeClasses(step === activeStep ? "font-medium" : "text-ink-2")}>{step.label}</p>
              {step === activeStep
                ? status
                : step.hint && <p className="text-ink-3 text-label">{step.hint}</p>}
            </div>
          </li>
        ))}
      </ol>
      {!activeStep && status}

      <footer className="mt-6 flex flex-wrap items-center gap-2">
        <div className="mr-auto">
          {force ? (
            <p className="text-ink-3 text-label">Your saved work stays safe.</p>
          ) : (
            <Button variant="ghost" className="-ml-3" onClick={dismiss}>
              Later
            </Button>
          )}
        </div>
        <Actions update={update} state={state} view={view} />
      </footer>
    </dialog>
  );
}

const Fact = ({ name, good = false, children }: { name: string; good?: boolean; children: ReactNode }) => (
  <div>
    <dt className="text-ink-3 text-label">{name}</dt>
    <dd className={mergeClasses("font-medium", good && "aura:text-positive")}>{children}</dd>
  </div>
);

/**
 * Keyed by the state of a step. A new state needs classes here and a branch in StepMark, or its
 * mark would be an empty circle.
 */
const STEP_MARK_CLASSES = {
  done: "bg-positive-soft text-positive",
  problem: "bg-warning-soft text-warning",
  current: "bg-accent text-on-accent",
  next: "text-ink-3 inset-ring inset-ring-line-2",
};

const StepMark = ({ step, number }: { step: UpdateStep; number: number }) => (
  <span
    className={mergeClasses(
      "grid size-6 place-items-center rounded-pill font-medium text-small [&_svg]:size-3.5",
      STEP_MARK_CLASSES[step.state],
    )}
  >
    {step.state === "done" && <Check aria-label="Done" role="img" />}
    {step.state === "problem" && <TriangleAlert aria-label="Needs attention" role="img" />}
    {(step.state === "current" || step.state === "next") && number}
  </span>
);

/**
 * Counts 1024 × 1024 bytes as a megabyte and keeps one decimal: 5,242,880 bytes give "5.0 MB", and
 * 1,500,000 give "1.4 MB".
 */
const formatMegabytes = (bytes: number) => `${(bytes / 1_048_576).toFixed(1)} MB`;

const Notice = ({ tone, children }: { tone: "caution" | "danger"; children: ReactNode }) => (
  <p
    className={mergeClasses(
      "rounded-ctl px-3 py-2",
      tone === "danger" ? "bg-negative-soft text-negative" : "bg-warning-soft text-warning",
    )}
  >
    {children}
  </p>
);

/**
 * The live region lets screen readers announce a change without cutting into what they are
 * reading. An empty busyDetail means that no warning is shown. Actions tests the same text for its
 * restart button, so the two agree.
 */
const Status = ({ update: { busyDetail, note }, state, view }: DialogProps) => (
  <div aria-live="polite" className="mt-1.5 grid gap-2 text-ink-2">
    <StatusText state={state} view={view} />
    {busyDetail && <Notice tone="caution">{busyDetail} Restarting now interrupts it.</Notice>}
    {note && <p className="text-label">{note}</p>}
  </div>
);

/**
 * Branching on view.kind also narrows the type: the percentage and byte counts are read only while
 * downloading, and message only for "error" and "unavailable".
 */
function StatusText({ state, view }: Omit<DialogProps, "update">) {
  const { latestVersion, policy } = state;
  switch (view.kind) {
    case "checking":
      return (
        <p className="flex items-center gap-2">
          <LoaderCircle aria-hidden="true" className="size-4 animate-spin" />
          Looking for {policy.minimumVersion ? `version ${policy.minimumVersion}` : "a newer version"}…
        </p>
      );
    case "downloading":
      return (
        <>
          <ProgressBar aria-label="Download progress" value={view.percent} />
          <p>
            Downloading {latestVersion}: {Math.round(view.percent)}% · {formatMegabytes(view.transferred)} of{" "}
            {formatMegabytes(view.total)}
          </p>
        </>
      );
    case "ready":
      return <p>Zanquill downloaded and verified version {latestVersion}. Restart to finish the update.</p>;
    case "download":
      return <p>Download version {latestVersion} from the Zanquill update server.</p>;
    case "manual": {
      const [reason] = manualSteps(state);
      return <p>{reason}</p>;
    }
    case "unpublished":
      return (
        <Notice tone="caution">
          Version {policy.minimumVersion} isn't on the update server yet. Check again in a few minutes.
        </Notice>
      );
    case "error":
      return <Notice tone="danger">{view.message}</Notice>;
    case "unavailable":
      return (
        <>
          <p>{view.message}</p>
          <p className="text-label">
            Open the download page, get the latest version for your computer and install it over this one. You
            keep your sign-in and settings.
          </p>
        </>
      );
  }
}

function Actions({ update, state, view: { kind } }: DialogProps) {
  const { pending, busyDetail } = update;
  // At most one button of a view is primary, as the dialog focuses the first one it finds. "Check
  // again" is primary for "unpublished" and "error", but gives way to the download page for
  // "unavailable".
  const canCheck = kind === "unpublished" || kind === "error" || kind === "unavailable";
  // A manual update offers the installer whatever manualDownloadAvailable says, and as the primary
  // button. For "error" and "unpublished" it is an extra beside "Check again", shown only if the
  // flag is set.
  const canDownloadInstaller =
    kind === "manual" || ((kind === "error" || kind === "unpublished") && state.manualDownloadAvailable);
  // restart gets true exactly when busyDetail has text, which is when the button reads "Restart
  // anyway" and the status warns of the interruption. While pending, the buttons to check,
  // download and restart are disabled, but those for the installer and the download page are not.
  return (
    <>
      {canCheck && (
        <ActionButton
          variant="quiet"
          primary={kind !== "unavailable"}
          loading={pending}
          disabled={pending}
          onClick={update.check}
        >
          Check again
        </ActionButton>
      )}
      {canDownloadInstaller && (
        <ActionButton primary={kind === "manual"} onClick={update.openDownload}>
          Download installer
        </ActionButton>
      )}
      {kind === "unavailable" && (
        <ActionButton primary onClick={update.openDownloadPage}>
          Open the download page
        </ActionButton>
      )}
      {kind === "download" && (
        <ActionButton primary disabled={pending} onClick={update.download}>
          Download {state.latestVersion}
        </ActionButton>
      )}
      {kind === "ready" && (
        <ActionButton primary disabled={pending} onClick={() => update.restart(busyDetail !== "")}>
          {busyDetail ? "Restart anyway" : "Restart to update"}
        </ActionButton>
      )}
    </>
  );
}

/** A button of the dialog. The primary button gets the focus when its view appears. */
const ActionButton = ({ primary = false, ...buttonProps }: ButtonProps & { primary?: boolean }) => (
  <Button variant="primary" data-primary={primary || undefined} {...buttonProps} />
);
