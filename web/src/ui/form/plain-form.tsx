import type { ComponentProps } from "react";

/** A form for fields that don't need `useForm`. Enter presses its `type="submit"` button, unless that is disabled. */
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
