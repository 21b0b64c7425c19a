/** What makes two spellings one brand. */
export const normalizeBrandKey = (name: string) => name.trim().replace(/\s+/g, " ").toLowerCase();
