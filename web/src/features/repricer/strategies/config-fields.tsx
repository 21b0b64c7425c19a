/*
 * Connects form fields to single settings of the strategy being edited. An accessor pairs the
 * current config with its change callback and travels through context; a field reads its value
 * with `get(path)` and sends an edit through `set(path, value)`, which passes a whole new config
 * to the owner. The fields hold no state of their own.
 */
import { createContext, use } from "react";
import type { StrategyConfig } from "#core/api/records/repricer-strategies.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { useCurrencyLabelFormatter } from "#ui/money/money-currency.tsx";
import { type Choice, SelectControl, SwitchControl, TypedControl } from "../parts/controls.tsx";
import { toNumberOrText } from "../parts/typed-text.ts";
import { getConfigPath, setConfigPath } from "../strategy-config.ts";

/** All paths to a setting, such as "buy_box.pursue.enabled". */
type PathOf<Block> = {
  /**
   * Arrays end a path, because lists such as the conditions are replaced as a whole. Nested
   * objects continue it with a dot, so an object's own key alone, such as "buy_box", isn't a valid
   * path.
   */
  [Key in keyof Block & string]: Block[Key] extends unknown[]
    ? Key
    : Block[Key] extends object
      ? `${Key}.${PathOf<Block[Key]>}`
      : Key;
}[keyof Block & string];

type ConfigPath = PathOf<StrategyConfig>;

/**
 * `set` starts from the config given here, not from the result of an earlier `set`. Values that
 * must change together therefore belong in one call.
 */
export const configAccessor = (config: StrategyConfig, onChange: (config: StrategyConfig) => void) => ({
  config,
  get: (path: ConfigPath) => getConfigPath(config, path),
  set: (path: ConfigPath, value: unknown) => onChange(setConfigPath(config, path, value)),
});

export const ConfigContext = createContext<ReturnType<typeof configAccessor> | null>(null);

/** The configuration in the strategy editor. */
export const useConfig = () => use(ConfigContext)!;

interface ConfigFieldProps {
  label: string;
  path: ConfigPath;
  hint?: string;
  disabled?: boolean;
  className?: string;
}

export function ConfigNumberField({
  path,
  integer,
  label,
  ...fieldProps
}: ConfigFieldProps & { integer?: boolean }) {
  // The context has no default accessor, so this fails outside a `ConfigContext` provider.
  const { get, set } = useConfig();
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  return (
    <TypedControl<unknown>
      {...fieldProps}
      label={formatCurrencyLabel(label)}
      placeholder="Not set"
      inputMode={integer ? "numeric" : "decimal"}
      parse={integer ? toNumberOrText : blankToNull}
      value={get(path)}
      onChange={(value) => set(path, value)}
    />
  );
}

export function ConfigSelectField({
  path,
  ...fieldProps
}: ConfigFieldProps & { options: readonly Choice<string>[] }) {
  const { get, set } = useConfig();
  return <SelectControl<unknown> {...fieldProps} value={get(path)} onChange={(value) => set(path, value)} />;
}

export function ConfigSwitchField({ path, className = "col-span-full", ...fieldProps }: ConfigFieldProps) {
  const { get, set } = useConfig();
  return (
    <SwitchControl
      {...fieldProps}
      className={className}
      value={Boolean(get(path))}
      onChange={(on) => set(path, on)}
    />
  );
}
