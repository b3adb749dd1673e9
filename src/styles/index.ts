import './fonts.css';
import './tokens.css';
import './base.css';
import './frame.css';
import './icons.css';
import 'virtual:icons.css';
import './badges.css';
import './body-scroll.css';

// The styles of a component stand beside its class.
import.meta.glob(['../{app,ui,login,fields,views}/**/*.css'], { eager: true });
