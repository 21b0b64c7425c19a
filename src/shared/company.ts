/**
 * Holds the constants that identify the company and its desktop application.
 */
export const WEBSITE = "https://www.zanquill.example";
export const PRIVACY_PAGE = `${WEBSITE}/privacy`;
export const SUPPORT_EMAIL = "support@zanquill.example";
export const COPYRIGHT = "© Zanquill";
export const APP_USER_MODEL_ID = "example.zanquill.desktop";
