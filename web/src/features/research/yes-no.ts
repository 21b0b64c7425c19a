/**
 * Gives null, not “No”, for an unknown answer; `== null` also matches undefined.
 */
export const yesNo = (answer: boolean | null | undefined) => (answer == null ? null : answer ? "Yes" : "No");
