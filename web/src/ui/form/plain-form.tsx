import type { ComponentProps } from "react";

/** For fields that need no `useForm`: Enter in one of them presses the `type="submit"` button, unless that is off. */
export const PlainForm = (attributes: Omit<ComponentProps<"form">, "onSubmit">) => (
  <form
    noValidate
    onSubmit={(event) => {
      event.preventDefault();
      event.stopPropagation();
    }}
    {...attributes}
  />
);
