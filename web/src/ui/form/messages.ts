import { type FieldValues, get } from "react-hook-form";
import { type FieldError, isApiError, isRecord } from "#core/api/api-error.ts";

/** The first message of each field, under its path, such as "tiers.1.rate". */
export type FormMessages = Partial<Record<string, string>>;

/** The library's tree of errors, flat. What is said of a list as a whole stands under the list's name. */
export function messagesOf(errors: unknown, path: string[] = []): FormMessages {
  if (typeof errors !== "object" || errors === null) return {};
  if (isRecord(errors) && typeof errors.message === "string") return { [path.join(".")]: errors.message };
  const below = Object.entries(errors).map(([name, part]) =>
    messagesOf(part, name === "root" && path.length > 0 ? path : [...path, name]),
  );
  return Object.assign({}, ...below);
}

/** The field at the place that the service names; else the one named like the end of that place. */
export function fieldAt(loc: FieldError["loc"], values: FieldValues): string | undefined {
  const paths = [loc.filter((part) => part !== "body").join("."), String(loc.at(-1))];
  return paths.find((path) => get(values, path) !== undefined);
}

export const fieldErrorsOf = (error: unknown): FieldError[] => (isApiError(error) && error.fieldErrors) || [];
