declare module 'libheif-js/libheif-wasm/libheif-bundle.mjs' {
  interface HeifImage {
    get_width(): number;
    get_height(): number;
    /** Draws the picture into the pixels, and gives them back; nothing when it can't. */
    display(pixels: ImageData, callback: (pixels: ImageData | null) => void): void;
    free(): void;
  }

  interface HeifDecoder {
    decode(file: ArrayBuffer): HeifImage[];
  }

  export default function loadLibheif(): { HeifDecoder: new () => HeifDecoder };
}
