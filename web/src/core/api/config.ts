/** Fixed when the page is built. The host refuses every other origin, so both builds must name the same one. */
export const API_CONFIG = {
  apiUrl: (import.meta.env.VITE_API_URL ?? "http://127.0.0.1:8000").replace(/\/+$/, ""),
  apiPrefix: "/api/v1",
  clientKind: "desktop",
  /** One of the hosts that the window may load pictures from. */
  productImageHost: import.meta.env.VITE_PRODUCT_IMAGE_HOST ?? "m.media-amazon.com",
  /** Where the service's e-mails come from. */
  notificationSender: import.meta.env.VITE_NOTIFICATION_SENDER ?? "notifications@zanquill.example",
  securitySender: import.meta.env.VITE_SECURITY_SENDER ?? "security@zanquill.example",
} as const;
