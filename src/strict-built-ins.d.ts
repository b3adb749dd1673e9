/** The built-in `Object(x)` is of any type, so that nothing read from it is checked. `membersOf` reads it safely. */
interface ObjectConstructor {
  // biome-ignore lint/style/useShorthandFunctionType: this joins the built-in interface, a type would replace it
  (value: unknown): unknown;
}
