#pragma once

/// Logs the parameters of the open parameter file, in its order, on one line behind the tool's
/// name, each as 'name=value'.
void logParameterList();
