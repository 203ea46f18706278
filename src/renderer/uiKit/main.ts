import './shell';

// The kit reads the language when it loads, so the shell has to be there first.
void import('./page');
