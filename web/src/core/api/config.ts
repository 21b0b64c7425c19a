/** Set during the build. The host refuses all other origins, so build the host with the same URL. */
export const API_CONFIG = {
  apiUrl: (import.meta.env.VITE_API_URL ?? "http://127.0.0.1:8000").replace(/\/+$/, ""),
  apiPrefix: "/api/v1",
  clientKind: "desktop",
  /** One of the hosts from which the window can load images. */
  productImageHost: import.meta.env.VITE_PRODUCT_IMAGE_HOST ?? "m.media-amazon.com",
  /** The senders of the service's emails. */
  notificationSender: import.meta.env.VITE_NOTIFICATION_SENDER ?? "notifications@zanquill.example",
  securitySender: import.meta.env.VITE_SECURITY_SENDER ?? "security@zanquill.example",
} as const;
