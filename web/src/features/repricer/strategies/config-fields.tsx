import { createContext, use } from "react";
import type { StrategyConfig } from "#core/api/records/repricer-strategies.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { useInCurrency } from "#ui/money/money-currency.tsx";
import { type Choice, SelectControl, SwitchControl, TypedControl } from "../parts/controls.tsx";
import { wholeOrNull } from "../parts/typed-text.ts";
import { getConfigPath, setConfigPath } from "../strategy-config.ts";

/** All paths to a setting, such as "buy_box.pursue.enabled". */
type PathOf<Block> = {
  [Key in keyof Block & string]: Block[Key] extends unknown[]
    ? Key
    : Block[Key] extends object
      ? `${Key}.${PathOf<Block[Key]>}`
      : Key;
}[keyof Block & string];

type ConfigPath = PathOf<StrategyConfig>;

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

export function ConfigNumberField({ path, whole, label, ...field }: ConfigFieldProps & { whole?: boolean }) {
  const { get, set } = useConfig();
  const inCurrency = useInCurrency();
  return (
    <TypedControl<unknown>
      {...field}
      label={inCurrency(label)}
      placeholder="Not set"
      inputMode={whole ? "numeric" : "decimal"}
      parse={whole ? wholeOrNull : blankToNull}
      value={get(path)}
      onChange={(value) => set(path, value)}
    />
  );
}

export function ConfigSelectField({
  path,
  ...field
}: ConfigFieldProps & { options: readonly Choice<string>[] }) {
  const { get, set } = useConfig();
  return <SelectControl<unknown> {...field} value={get(path)} onChange={(value) => set(path, value)} />;
}

export function ConfigSwitchField({ path, className = "col-span-full", ...field }: ConfigFieldProps) {
  const { get, set } = useConfig();
  return (
    <SwitchControl
      {...field}
      className={className}
      value={Boolean(get(path))}
      onChange={(on) => set(path, on)}
    />
  );
}
