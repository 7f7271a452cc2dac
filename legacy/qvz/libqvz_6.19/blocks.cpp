/*
 * Defines the storage that blocks.h declares, zeroed at program start.
 */
#include "blocks.h"

InputFilesBlock gtiorfiles_;
GoodTimeColumnsBlock gtistuff_;
GoodTimeCapacityBlock gtiinfo_;
ObservationBlock gtinfo_;
CommentsBlock comments_;
int bail_, genphase_, multiple_;
double timeres_;
char offset_value_[80];
