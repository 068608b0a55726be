/**
 * Lets TypeScript accept imports of fonts, images and WebAssembly files, whose default export is
 * typed as a number.
 */
declare module '*.ttf' {
  const asset: number
  export default asset
}

declare module '*.png' {
  const asset: number
  export default asset
}

declare module '*.webp' {
  const asset: number
  export default asset
}

declare module '*.jpg' {
  const asset: number
  export default asset
}

declare module '*.wasm' {
  const asset: number
  export default asset
}
