import '../styles/fonts.css';
import '../styles/tokens.css';

// Charts measure their texts, so they need the app's fonts on every machine.
await Promise.all(['400', '600'].map((weight) => document.fonts.load(`${weight} 12px "Open Sans Variable"`)));
