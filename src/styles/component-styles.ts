// The styles of a component stand beside its class. They are read after those of the page, which they refine.
// Other folders of screens are areas and bring their own.
import.meta.glob(
  [
    '../{app,fields,login,ui,ui-elements}/**/*.css',
    '../views/{detail,edit,filters,list,pickers,record}/**/*.css',
  ],
  { eager: true },
);
