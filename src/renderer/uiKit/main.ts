import './shell';

// The kit uses the shell while it loads.
void import('./page');
