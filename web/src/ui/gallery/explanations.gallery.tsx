/*
 * Shows status text in each listed tone, texts that carry an explanation, and level meters. Demo
 * is plain markup without state; only the tone row is built from a list.
 */
import { LevelMeter } from "../display/level-meter.tsx";
import { StatusText, type Tone } from "../display/tone.tsx";
import { ExplainText, UnknownValue } from "../overlay/explain.tsx";
import { Specimen } from "./specimen.tsx";

/**
 * Each name is used as key, tone and visible text at once.
 */
const TONES: Tone[] = ["pass", "warn", "fail", "info", "neutral", "unknown"];

/**
 * The meters vary one thing at a time: custom text, a reason, no level at all, and a fractional
 * 3.6 out of 5 with its text hidden.
 */
const Demo = () => (
  <>
    <Specimen name="Tones">
      {TONES.map((tone) => (
        <StatusText key={tone} tone={tone}>
          {tone}
        </StatusText>
      ))}
    </Specimen>
    <Specimen name="Explanations">
      <ExplainText why="Sales over the last 30 days, without returns.">Net sales</ExplainText>
      <UnknownValue why="The marketplace hasn't reported a fee for this product yet." />
    </Specimen>
    <Specimen name="Level meter">
      <LevelMeter label="Demand" level={3} tone="pass" />
      <LevelMeter label="Competition" level={2} tone="warn" text="Medium" />
      <LevelMeter label="Risk" level={1} tone="fail" why="One seller changed the price twice today." />
      <LevelMeter label="History" />
      <LevelMeter label="Stars" level={3.6} max={5} hideText />
    </Specimen>
  </>
);

export default { title: "Tones and explanations", order: 40, Demo };
