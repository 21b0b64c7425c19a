import { type FieldValues, get } from "react-hook-form";
import { type FieldError, isApiError, isRecord } from "#core/api/api-error.ts";

/** The first error of each field, by its path, such as "tiers.1.rate". */
export type FormMessages = Partial<Record<string, string>>;

/** Flattens the form library's tree of errors. An error about a whole list gets the list's path. */
export function flattenErrors(errors: unknown, path: string[] = []): FormMessages {
  if (typeof errors !== "object" || errors === null) return {};
  if (isRecord(errors) && typeof errors.message === "string") return { [path.join(".")]: errors.message };
  const nestedMessages = Object.entries(errors).map(([name, part]) => {
    const isAboutList = name === "root" && path.length > 0;
    return flattenErrors(part, isAboutList ? path : [...path, name]);
  });
  return Object.assign({}, ...nestedMessages);
}

/** Finds the field for an error from the service: by its full path, or else by the last part of the path. */
export function findFieldName(loc: FieldError["loc"], values: FieldValues): string | undefined {
  const paths = [loc.filter((part) => part !== "body").join("."), String(loc.at(-1))];
  return paths.find((path) => get(values, path) !== undefined);
}

export const getFieldErrors = (error: unknown): FieldError[] =>
  (isApiError(error) && error.fieldErrors) || [];
