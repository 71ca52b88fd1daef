/** Of a form that names what was changed in it, only that counts, and the rest is left as others have it. Else all of it does. */
export const changedFields = <Fields extends object>(sent: Fields, changed?: readonly string[]): Partial<Fields> =>
  Object.fromEntries(Object.entries(sent).filter(([field]) => !changed || changed.includes(field))) as Partial<Fields>;
