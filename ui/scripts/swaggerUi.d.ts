/**
 * Types the bundle's default export as a function whose result accepts new specification text.
 */
declare module 'swagger-ui-dist/swagger-ui-es-bundle.js' {
  const show: (settings: object) => { readonly specActions: { updateSpec(text: string): void } };
  export default show;
}
