/** Whether the text is one address, and nothing that a mail server takes for more. */
export const isMailAddress = (text: string): boolean =>
  text.length <= 254 && /^[^\s@<>()",;:\\]+@[^\s@<>()",;:\\]+$/.test(text);
