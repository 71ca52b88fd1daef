interface ImportMeta {
  readonly env: { readonly [name: `VITE_${string}`]: string | undefined };
}
