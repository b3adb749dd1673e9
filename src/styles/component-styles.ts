// The styles of a component stand beside its class. They are read after those of the page, which they refine.
import.meta.glob(['../{app,ui,login,fields,views}/**/*.css'], { eager: true });
