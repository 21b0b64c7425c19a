/*
 * Shows the sheet in which a strategy is created or edited, split into five numbered steps that
 * open and close. One draft holds the name, channel, description and config; the step fields
 * change it through `updateDraft`, or through `ConfigContext` for settings inside the config. On
 * each render the draft is turned into a plain-words sentence and a list of warnings, and any
 * warning blocks saving. A save passes the draft through the record saver, which creates or
 * updates through the repricer API. The stored record and the draft both go through `toDraft`, so
 * they can be compared and merged in the same shape.
 */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useState } from "react";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { Strategy, StrategyBody } from "#core/api/records/repricer-strategies.ts";
import { Button } from "#ui/controls/button.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { createRecordSaver } from "#ui/form/read-then-write.ts";
import { isSame } from "#ui/form/values.ts";
import { useCurrencyLabelFormatter } from "#ui/money/money-currency.tsx";
import { Callout, CalloutTitle } from "#ui/status/callout.tsx";
import { SelectControl, TextControl } from "../parts/controls.tsx";
import { EditorSheet } from "../parts/editor-sheet.tsx";
import { SendingNote } from "../parts/notices.tsx";
import { useRepricerWrite } from "../parts/requests.ts";
import { useDraft } from "../parts/use-draft.ts";
import { CHANNELS } from "../parts/vocabulary.ts";
import { normalizeStrategyConfig } from "../strategy-config.ts";
import { StrategyConditionsEditor } from "./conditions-editor.tsx";
import { ConfigContext, configAccessor } from "./config-fields.tsx";
import { KindFields } from "./kind-fields.tsx";
import { strategyPlainWords, strategyWarnings } from "./plain-words.ts";
import { BuyBoxFields, CompeteFields, SafetyFields } from "./rule-fields.tsx";

/** New strategies and copies don't have an id yet. */
export type InitialStrategy = Pick<Strategy, keyof StrategyBody> & { id?: string };

/**
 * The order here sets the step numbers and what "Next" leads to. Each key also picks the step's
 * fields in `fieldsByStep` and forms the section's element id. `as const` keeps the keys as
 * literals, so the `Step` type follows this list.
 */
const STRATEGY_EDITOR_STEPS = [
  { key: "basics", title: "Basics", help: "Name, channel and how it prices" },
  { key: "compete", title: "Compete with", help: "The target and the competitors that count" },
  { key: "buybox", title: "Buy Box behaviour", help: "Pursue, keep and recover the Buy Box" },
  { key: "safety", title: "Safety rails", help: "Limits, change caps and what to do alone" },
  { key: "advanced", title: "Advanced", help: "Conditions for particular situations" },
] as const;

type Step = (typeof STRATEGY_EDITOR_STEPS)[number];

/**
 * Turns a null description into "" for the text field, which `toBody` reverses. Filling in the
 * defaults here means that a config stored with few settings doesn't look changed as soon as it is
 * opened.
 */
const toDraft = ({ name, channel, description, config }: InitialStrategy) => ({
  name,
  channel,
  description: description ?? "",
  config: normalizeStrategyConfig(config),
});

type Draft = ReturnType<typeof toDraft>;

/**
 * Leaves out the channel, because it is fixed once the strategy exists; `create` adds it back.
 */
const toBody = ({ name, description, config }: Draft) => ({ name, description: description || null, config });

/**
 * Saves an amount together with its mode. Otherwise, if two people edit a strategy, one person's $5 could become 5%.
 */
const MERGE_OPTIONS = { isOneField: (part: object) => "mode" in part };

/**
 * `toFullRecord` brings fetched strategies into the draft's shape, so a stored config with missing
 * settings is compared like with like.
 */
const createStrategySaver = (openedId?: string) =>
  createRecordSaver(openedId, {
    fetchAll: repricerApi.strategies,
    toFullRecord: toDraft,
    // The one request that sends a channel.
    create: (draft) => repricerApi.createStrategy({ ...toBody(draft), channel: draft.channel }),
    update: (id, draft) => repricerApi.updateStrategy(id, toBody(draft)),
    mergeOptions: MERGE_OPTIONS,
  });

/**
 * Ties the draft, the warnings and the open steps together. A missing id marks a new strategy or a
 * copy: the channel can then be chosen and the sheet gets no name.
 */
export function StrategyEditor({
  initialStrategy,
  onDone,
}: {
  initialStrategy: InitialStrategy;
  /**
   * Handed to both the draft hook and the sheet.
   */
  onDone: () => void;
}) {
  const { id } = initialStrategy;
  // The state initializer runs once per mount, so the saver stays the same across renders. It also
  // keeps the first id, so showing another strategy needs a newly mounted editor.
  const [send] = useState(() => createStrategySaver(id));
  // Several steps can be open at once; a fresh editor starts with the first.
  const [openSteps, setOpenSteps] = useState<readonly Step["key"][]>(["basics"]);
  const save = useRepricerWrite({
    send,
    successMessage: (_, { edited: { name } }) =>
      `Saved “${name}”. Listings on it are recalculated on their next event.`,
    errorMessage: "Not saved",
  });
  // Uses the same merge options as the saver, so an amount and its mode stay together in both
  // places.
  const { initialDraft, draft, updateDraft, submit } = useDraft(
    () => toDraft(initialStrategy),
    save,
    onDone,
    {
      unsavedName: "your strategy",
      recordId: id,
      mergeOptions: MERGE_OPTIONS,
    },
  );
  // Recomputed from the draft on each render, so the callout and the Save button can't disagree.
  const warnings = strategyWarnings(draft.config);

  // Opens a step and scrolls to it, for the header links and the "Next" buttons. Unlike the
  // section's own toggle, it never closes a step.
  function goToStep({ key }: Step) {
    // The key may already be in the list. That does no harm, since `includes` ignores repeats and
    // closing a step filters out each copy: ["basics", "basics"] becomes [].
    setOpenSteps([...openSteps, key]);
    // Waits for the next frame so that the opened fields are on the page. Before that the section
    // is just its heading, and there may be too little below it to scroll it to the top.
    requestAnimationFrame(() =>
      document.getElementById(`st-step-${key}`)?.scrollIntoView({ block: "start" }),
    );
  }

  // The `Record` type makes a step without fields a compile error. A closed step's fields are not
  // mounted, so input that must survive closing has to live in the draft.
  const fieldsByStep: Record<Step["key"], ReactNode> = {
    basics: <BasicFields draft={draft} updateDraft={updateDraft} isNew={id === undefined} />,
    compete: <CompeteFields channel={draft.channel} />,
    buybox: <BuyBoxFields />,
    safety: <SafetyFields />,
    advanced: <StrategyConditionsEditor />,
  };

  // Changes are judged against the starting draft, so typing something and undoing it counts as
  // unchanged. A name of spaces alone can't be saved.
  return (
    <EditorSheet
      recordType="strategy"
      name={id && initialStrategy.name}
      description={
        <SendingNote fallback="Saving recalculates nothing by itself: listings on it are decided on their next event, tick or replay." />
      }
      header={<EditorHeader config={draft.config} openSteps={openSteps} onStep={goToStep} />}
      problems={
        warnings.length > 0 && (
          <Callout variant="caution">
            <CalloutTitle>Fix before saving</CalloutTitle>
            <BulletList items={warnings} className="text-ink-2" />
          </Callout>
        )
      }
      hasChanges={!isSame(initialDraft, draft)}
      canSave={draft.name.trim() !== "" && warnings.length === 0}
      saveState={save}
      onSave={submit}
      onDone={onDone}
    >
      <ConfigContext value={configAccessor(draft.config, (config) => updateDraft({ config }))}>
        {STRATEGY_EDITOR_STEPS.map((step, index) => {
          const isOpen = openSteps.includes(step.key);
          // Undefined for the last step, which therefore has no "Next" button.
          const nextStep = STRATEGY_EDITOR_STEPS[index + 1];
          return (
            <StrategyEditorSection
              key={step.key}
              step={step}
              number={index + 1}
              isOpen={isOpen}
              onToggle={() =>
                setOpenSteps(isOpen ? openSteps.filter((key) => key !== step.key) : [...openSteps, step.key])
              }
            >
              {fieldsByStep[step.key]}
              {nextStep && (
                <Button size="sm" onClick={() => goToStep(nextStep)} className="justify-self-end">
                  Next: {nextStep.title}
                </Button>
              )}
            </StrategyEditorSection>
          );
        })}
      </ConfigContext>
    </EditorSheet>
  );
}

interface BasicFieldsProps {
  draft: Draft;
  /**
   * Takes just the fields that change, so one control can't overwrite another's value.
   */
  updateDraft: (changes: Partial<Draft>) => void;
  /**
   * When false, the channel is shown but locked.
   */
  isNew: boolean;
}

const BasicFields = ({ draft, updateDraft, isNew }: BasicFieldsProps) => (
  <>
    <div className="grid grid-cols-3 gap-3">
      <TextControl
        label="Name"
        maxLength={120}
        value={draft.name}
        onChange={(name) => updateDraft({ name })}
        className="col-span-2"
      />
      <SelectControl
        label="Channel"
        options={CHANNELS}
        hint={isNew ? undefined : "Fixed once created"}
        disabled={!isNew}
        value={draft.channel}
        onChange={(channel) => updateDraft({ channel })}
      />
      <TextControl
        label="Description"
        optional
        rows={2}
        value={draft.description}
        onChange={(description) => updateDraft({ description })}
        className="col-span-full"
      />
    </div>
    <KindFields channel={draft.channel} />
  </>
);

interface HeaderProps {
  config: Draft["config"];
  openSteps: readonly Step["key"][];
  onStep: (step: Step) => void;
}

/** Describes the strategy, and links to the steps. */
function EditorHeader({ config, openSteps, onStep }: HeaderProps) {
  // `strategyPlainWords` writes amounts with "$". The formatter puts them in the workspace's
  // currency, so "beat by $0.01" reads "beat by €0.01" in one that sells in euros.
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  return (
    <div className="-mr-9 mt-2 grid gap-2.5 aura:-mr-8">
      <p aria-live="polite" className="rounded-card bg-well px-3 py-2 text-ink-2">
        <strong className="font-semibold text-ink">In plain words: </strong>
        {formatCurrencyLabel(strategyPlainWords(config))}
      </p>
      <nav aria-label="Editor steps" className="flex flex-wrap gap-1">
        {STRATEGY_EDITOR_STEPS.map((step, index) => (
          <Button
            key={step.key}
            size="xs"
            variant={openSteps.includes(step.key) ? "secondary" : "ghost"}
            onClick={() => onStep(step)}
          >
            {index + 1}. {step.title}
          </Button>
        ))}
      </nav>
    </div>
  );
}

interface SectionProps {
  step: Step;
  /**
   * Counts from 1, matching the numbers in the header links.
   */
  number: number;
  isOpen: boolean;
  onToggle: () => void;
  children: ReactNode;
}

/**
 * The outer section and its heading are rendered even when the step is closed, so `goToStep` can
 * find the id. `aria-expanded` also turns the arrow, through the button's `group` class.
 */
const StrategyEditorSection = ({ step, number, isOpen, onToggle, children }: SectionProps) => (
  <section id={`st-step-${step.key}`} className="border-rule not-first:border-t">
    <h3>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="group flex w-full items-center gap-3 rounded-tag py-3 text-left"
      >
        <span className="grid size-6 shrink-0 place-items-center rounded-pill bg-well font-medium text-ink-2 text-label">
          {number}
        </span>
        <span className="grid flex-1">
          <span className="font-semibold text-section">{step.title}</span>
          <span className="text-ink-3 text-label">{step.help}</span>
        </span>
        <ChevronDown
          aria-hidden="true"
          className="size-4 text-ink-3 transition-transform group-aria-expanded:rotate-180"
        />
      </button>
    </h3>
    {isOpen && <div className="grid gap-5 pt-1 pb-4">{children}</div>}
  </section>
);
